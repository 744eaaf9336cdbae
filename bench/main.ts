/** `npm run bench [-- GROUP ...] [--json]`: exits with 1 when a row misses its aim. */
import { setLogOutput } from '../src/core/log';
import { calls } from './calls';
import { conversations } from './conversations';
import { crypto } from './crypto';
import { files } from './files';
import { type BenchGroup, type BenchRow, measure } from './harness';
import { idle } from './idle';
import { jobs } from './jobs';
import { messages } from './messages';
import { network } from './network';
import { rooms } from './rooms';
import { screens } from './screens';
import { start } from './start';
import { state } from './state';
import { store } from './store';

const GROUPS: Record<string, () => Promise<BenchGroup>> = {
  crypto,
  network,
  store,
  state,
  start,
  jobs,
  conversations,
  messages,
  files,
  rooms,
  screens,
  idle,
  calls,
};

const args = process.argv.slice(2);
const asJson = args.includes('--json');
const names = args.filter(arg => arg !== '--json');
const unknown = names.filter(name => !(name in GROUPS));
if (unknown.length > 0) {
  console.error(
    `No such group: ${unknown.join(', ')}. There are: ${Object.keys(GROUPS).join(', ')}`,
  );
  process.exit(2);
}

// What the program logs while it is measured is not part of the result.
const print = console.log;
console.log = () => {};
console.info = () => {};
setLogOutput(() => {});

const rows: (BenchRow & { group: string })[] = [];
for (const [group, prepare] of Object.entries(GROUPS)) {
  if (names.length > 0 && !names.includes(group)) {
    continue;
  }
  const { cases, end } = await prepare();
  for (const benchCase of cases) {
    const row = { group, ...(await measure(benchCase)) };
    rows.push(row);
    if (!asJson) {
      printRow(row);
    }
  }
  await end?.();
}
if (asJson) {
  print(JSON.stringify(rows, null, 2));
}
process.exit(rows.some(row => row.ratio > row.aim) ? 1 : 0);

function printRow({
  group,
  work,
  unit,
  ours,
  floor,
  ratio,
  aim,
}: BenchRow & { group: string }): void {
  const verdict = ratio > aim ? 'MISSED' : 'ok';
  print(
    `${group}: ${work}: ${ours.toFixed(3)} ${unit}, floor ${floor.toFixed(3)} ${unit}, ` +
      `ratio ${ratio.toFixed(2)} of ${aim} ${verdict}`,
  );
}
