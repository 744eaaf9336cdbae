import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'localnet-'));
});
afterEach(() => rm(folder, { recursive: true }));

const start = (...options: string[]) =>
  execFile(process.execPath, ['scripts/run.mjs', 'localnet/main.ts', ...options]);

test('the command says where the network is, and obeys its control address', async () => {
  const file = path.join(folder, 'network.json');
  const localnet = start('--write', file);
  const ended = once(localnet, 'exit');
  let output = '';
  for await (const chunk of localnet.stdout ?? []) {
    output += chunk;
    if (output.includes(`ready ${file}\n`)) {
      break;
    }
  }
  const control = /control (\S+)/.exec(output)?.[1];
  const [seed] = JSON.parse(await readFile(file, 'utf8')).seedNodes.mainnet;
  const command = async (path: string, body: object, type = 'application/json') => {
    const headers = { 'Content-Type': type };
    const options = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await fetch(`${control}${path}`, options)).status;
  };
  const [{ pubkey_ed25519: node }] = await (await fetch(`${control}/nodes`)).json();
  expect(await command('/faults', { node, faults: { drop: true } })).toBe(200);
  expect(await command('/faults', { node, faults: { dorp: true } })).toBe(400);
  const change = { id: 'main', kind: 'appointment', value: `c7${'ab'.repeat(32)}` };
  expect(await command('/room', change)).toBe(200);
  expect(await command('/room', { ...change, kind: 'promotion' })).toBe(400);
  expect(await command('/gone', { gone: true }, 'text/plain')).toBe(404);
  expect((await fetch(seed)).status).toBe(404);
  expect(await command('/gone', { gone: true })).toBe(200);
  await expect(fetch(seed)).rejects.toThrow();
  localnet.kill();
  expect(await ended).toEqual([0, null]);
});

test('the command ends by itself once nobody has asked anything for so long', async () => {
  expect(
    await once(start('--write', path.join(folder, 'network.json'), '--linger', '0.5'), 'exit'),
  ).toEqual([0, null]);
});

test('the command ends when it cannot tell where the network is', async () => {
  expect(await once(start('--write', 'package.json/network.json'), 'exit')).toEqual([1, null]);
});
