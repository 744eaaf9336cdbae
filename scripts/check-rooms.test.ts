import { expect, test } from 'vitest';
import { findCircles, findWrongImports } from './check-rooms.mjs';

test.each([
  ['src/core/a.ts', "import { b } from './b';", 0],
  ['src/core/a.ts', "import { b } from '../shell/b';", 1],
  ['src/core/worker/a.ts', "export * from '../../network/b';", 1],
  ['src/main/a.ts', "import type { B } from '../data/b';", 0],
  ['src/main/a.ts', "import {\n  type A,\n  b,\n} from '../data/b';", 1],
  ['src/main/database/a.ts', "import '../../pages/b';", 1],
  ['src/data/a.ts', "const b = await import('../ui/b');", 1],
  ['src/data/a.ts', "import path from 'node:path';", 1],
  ['src/data/a.test.ts', "import path from 'node:path';", 0],
  ['src/shell/page/a.ts', "import path from 'node:path';", 1],
  ['src/shell/main/a.ts', "import path from 'node:path';", 0],
  ['src/state/a.ts', "import { b } from '../messaging/b';", 1],
  ['src/messaging/sending/a.ts', "import { b } from '../conversations/b';", 0],
  ['src/messaging/conversations/a.ts', "import type { B } from '../sending/b';", 1],
  ['src/messaging/groups/a.ts', "import { b } from '../rooms/b';", 1],
  ['src/messaging/groups/a.ts', "import { b } from '../connect';", 1],
  ['src/messaging/connect.ts', "import { b } from './groups/b';", 0],
  ['src/ui/timeline/a.tsx', "import { B } from '../kit/B';", 0],
  ['src/ui/odd/a.tsx', "import { B } from '../kit/B';", 1],
  ['src/attic/a.ts', "import { b } from '../core/b';", 1],
  ['localnet/a.ts', "import { b } from '../src/core/b';", 1],
])('%s with %j has %i wrong imports', (file, text, count) =>
  expect(findWrongImports(file, text)).toHaveLength(count),
);

test.each([
  ["import { a } from './a';", 1],
  ["import type { A } from './a';", 0],
  ["const { a } = await import('./a');", 0],
])('a file that comes back with %j makes %i circles', (text, count) =>
  expect(
    findCircles({ 'src/core/a.ts': "import { b } from './b';", 'src/core/b.ts': text }),
  ).toHaveLength(count),
);
