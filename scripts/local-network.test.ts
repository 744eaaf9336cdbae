import { execFile, spawnSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { beforeEach, expect, test } from 'vitest';

/** Stands in for the network: it runs as long as there is a file `go`. */
const NETWORK = `
  import fs from 'node:fs';
  import http from 'node:http';
  import { setTimeout as sleep } from 'node:timers/promises';
  fs.appendFileSync('starts', 'x');
  while (!fs.existsSync('go')) {
    await sleep(10);
  }
  const server = http.createServer((_request, response) => response.end()).listen(0, '127.0.0.1', () => {
    const seed = \`http://127.0.0.1:\${server.address().port}\`;
    fs.writeFileSync('new', JSON.stringify({ seedNodes: { mainnet: [seed] } }));
    fs.renameSync('new', 'build/localnet.json');
  });
  while (fs.existsSync('go')) {
    await sleep(10);
  }
  process.exit();
`;

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'mivra-join-'));
  for (const script of ['setup.mjs', 'local-network.mjs']) {
    cpSync(path.join(import.meta.dirname, script), path.join(folder, 'scripts', script));
  }
  mkdirSync(path.join(folder, 'build'));
  return () => rmSync(folder, { recursive: true });
});

/** `hours` go by with each look at the clock. */
function join(hours = 0) {
  const script = `
    const now = Date.now;
    let looks = 0;
    Date.now = () => now() + (looks++) * ${hours} * 3_600_000;
    await (await import('./scripts/local-network.mjs')).joinNetwork();
    process.exit();
  `;
  return promisify(execFile)(process.execPath, ['--input-type=module', '-e', script], {
    cwd: folder,
  });
}

test('several starts share a network, however long it takes and whoever was killed while it started one', async () => {
  writeFileSync(path.join(folder, 'scripts/run.mjs'), NETWORK);
  const { pid } = spawnSync(process.execPath, ['--version']);
  writeFileSync(path.join(folder, 'build/localnet.starter'), String(pid));
  const joined = Promise.all(Array.from({ length: 6 }, () => join(1)));
  const starts = path.join(folder, 'starts');
  await expect.poll(() => existsSync(starts)).toBe(true);
  writeFileSync(path.join(folder, 'go'), '');
  await joined;
  expect(readFileSync(starts, 'utf8')).toBe('x');
});

test('a start fails with a network that ends before it answers', async () => {
  writeFileSync(path.join(folder, 'scripts/run.mjs'), 'process.exit(1)');
  await expect(join()).rejects.toThrow('The local network did not start: see ');
});
