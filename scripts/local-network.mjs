/** Finds the network of the program. The one on this machine starts when it is needed, and ends by itself. */
import { spawn } from 'node:child_process';
import { existsSync, openSync, readFileSync, rmSync } from 'node:fs';
import http from 'node:http';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { claim, root } from './setup.mjs';

/** That of a deployment. */
const DEPLOYED_NETWORK_FILE = path.join(root, 'config', 'network.json');
/** That of the network on this machine. */
const NETWORK_FILE = path.join(root, 'build', 'localnet.json');
const LOG_FILE = path.join(root, 'build', 'localnet.log');
/** Names the process that starts the network. Two accounts may start at the same time, and need only one. */
const CLAIM_FILE = path.join(root, 'build', 'localnet.starter');
const LINGER_SECONDS = 5 * 60;
/** A program without an account asks the network nothing, and yet needs it. */
const KEEP_ALIVE_MS = 60_000;

/** Answers the file that tells the program where its network is. */
export async function joinNetwork() {
  const usual = existsSync(DEPLOYED_NETWORK_FILE) ? DEPLOYED_NETWORK_FILE : NETWORK_FILE;
  const file = path.resolve(process.env.MIVRA_NETWORK || usual);
  if (file === NETWORK_FILE) {
    await joinLocalNetwork();
  }
  return file;
}

async function joinLocalNetwork() {
  while (!(await answers())) {
    if (claim(CLAIM_FILE)) {
      try {
        await startNetwork();
      } finally {
        rmSync(CLAIM_FILE, { force: true });
      }
    }
    await sleep(20);
  }
  setInterval(answers, KEEP_ALIVE_MS).unref();
}

/** Waits until it answers: a busy machine takes its time. */
async function startNetwork() {
  // Another start may have been quicker.
  if (await answers()) {
    return;
  }
  rmSync(NETWORK_FILE, { force: true });
  const output = openSync(LOG_FILE, 'w');
  const args = [
    'scripts/run.mjs',
    'localnet/main.ts',
    '--write',
    NETWORK_FILE,
    '--state',
    path.join(root, 'build', 'localnet'),
    '--linger',
    String(LINGER_SECONDS),
  ];
  const network = spawn(process.execPath, args, {
    cwd: root,
    detached: true,
    stdio: ['ignore', output, output],
  });
  network.unref();
  while (!(await answers())) {
    if (network.exitCode !== null || network.signalCode !== null) {
      throw new Error(`The local network did not start: see ${LOG_FILE}`);
    }
    await sleep(20);
  }
}

/** Whether the network that wrote the file still runs. */
async function answers() {
  if (!existsSync(NETWORK_FILE)) {
    return false;
  }
  const [seed] = JSON.parse(readFileSync(NETWORK_FILE, 'utf8')).seedNodes.mainnet;
  return new Promise(resolve => {
    const request = http.get(seed, response => {
      response.resume();
      resolve(true);
    });
    request.once('error', () => resolve(false));
  });
}
