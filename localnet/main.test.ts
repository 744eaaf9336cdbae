import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'localnet-'));
});
afterEach(() => rm(folder, { recursive: true }));

/** Fails with what the command said when it ends with another code than 0. */
const run = (...options: string[]) =>
  promisify(execFile)(process.execPath, ['scripts/run.mjs', 'localnet/main.ts', ...options]);

test('the command says where the network is, and obeys its control address', async () => {
  const file = path.join(folder, 'network.json');
  const running = run('--write', file);
  const { child } = running;
  onTestFinished(() => void child.kill());
  let output = '';
  child.stdout?.on('data', chunk => {
    output += chunk;
  });
  const isReady = async () => {
    while (!output.includes(`ready ${file}\n`)) {
      await once(child.stdout as Readable, 'data');
    }
  };
  await Promise.race([isReady(), running]);
  const control = /control (\S+)/.exec(output)?.[1];
  const [seed] = JSON.parse(await readFile(file, 'utf8')).seedNodes.mainnet;
  const send = async (path: string, body: object, type = 'application/json') => {
    const headers = { 'Content-Type': type };
    const options = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await fetch(`${control}${path}`, options)).status;
  };
  const [{ pubkey_ed25519: node }] = await (await fetch(`${control}/nodes`)).json();
  expect(await send('/faults', { node, faults: { drop: true } })).toBe(200);
  expect(await send('/faults', { node, faults: { dorp: true } })).toBe(400);
  const change = { id: 'main', kind: 'appointment', value: `c7${'ab'.repeat(32)}` };
  expect(await send('/room', change)).toBe(200);
  expect(await send('/room', { ...change, kind: 'promotion' })).toBe(400);
  expect(await send('/gone', { gone: true }, 'text/plain')).toBe(404);
  expect((await fetch(seed)).status).toBe(404);
  expect(await send('/gone', { gone: true })).toBe(200);
  await expect(fetch(seed)).rejects.toThrow();
  child.kill();
  await running;
});

test('the command ends by itself once nobody has asked anything for so long', async () => {
  await run('--write', path.join(folder, 'network.json'), '--linger', '0.5');
});

test('the command ends when it cannot tell where the network is', async () => {
  await expect(run('--write', 'package.json/network.json')).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringContaining('package.json'),
  });
});
