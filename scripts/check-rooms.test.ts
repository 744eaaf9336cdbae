import { expect, test } from 'vitest';
import { findWrongImports } from './check-rooms.mjs';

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
  ['localnet/a.ts', "import { b } from '../src/core/b';", 1],
])('%s with %j has %i wrong imports', (file, text, count) =>
  expect(findWrongImports(file, text)).toHaveLength(count),
);
