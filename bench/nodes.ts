/** A local network in a process of its own, so that its work is not counted as ours. */
import { spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import type { NetworkConfiguration } from '../localnet';
import type { Snode } from '../src/network/snode';

export async function startNodes() {
  const folder = await mkdtemp(path.join(tmpdir(), 'bench-network-'));
  const file = path.join(folder, 'network.json');
  const child = spawn(process.execPath, ['scripts/run.mjs', 'localnet/main.ts', '--write', file], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let control = '';
  for await (const line of createInterface({ input: child.stdout })) {
    const [what, where = ''] = line.split(' ');
    if (what === 'control') {
      control = where;
    }
    if (what === 'ready') {
      break;
    }
  }
  const configuration: NetworkConfiguration = JSON.parse(await readFile(file, 'utf8'));
  const nodes: Snode[] = await (await fetch(`${control}/nodes`)).json();
  const setDistance = async (delay: number) => {
    for (const { pubkey_ed25519: node } of nodes) {
      await fetch(`${control}/faults`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ node, faults: { delay } }),
      });
    }
  };
  return {
    configuration,
    setDistance,
    end: async () => {
      child.kill();
      await rm(folder, { recursive: true });
    },
  };
}
