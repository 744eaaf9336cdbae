/** Starts the local network, or joins the one that runs. It ends by itself some time after the last program. */
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, openSync, readFileSync, rmSync } from 'node:fs';
import http from 'node:http';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { root } from './setup.mjs';

const NETWORK_FILE = path.join(root, 'build', 'localnet.json');
const START_TIMEOUT_MS = 20_000;
const LINGER_SECONDS = 5 * 60;
/** A program without an account asks the network nothing, and yet needs it. */
const KEEP_ALIVE_MS = 60_000;

/** Answers the file that tells the program where the network is. */
export async function joinLocalNetwork() {
  if (!(await answers())) {
    await startNetwork();
  }
  setInterval(answers, KEEP_ALIVE_MS).unref();
  return NETWORK_FILE;
}

async function startNetwork() {
  rmSync(NETWORK_FILE, { force: true });
  mkdirSync(path.dirname(NETWORK_FILE), { recursive: true });
  const logFile = path.join(root, 'build', 'localnet.log');
  const output = openSync(logFile, 'w');
  const options = ['--write', NETWORK_FILE, '--state', path.join(root, 'build', 'localnet')];
  const args = [
    'scripts/run.mjs',
    'localnet/main.ts',
    ...options,
    '--linger',
    String(LINGER_SECONDS),
  ];
  spawn(process.execPath, args, {
    cwd: root,
    detached: true,
    stdio: ['ignore', output, output],
  }).unref();
  const deadline = Date.now() + START_TIMEOUT_MS;
  while (!(await answers())) {
    if (Date.now() > deadline) {
      throw new Error(`The local network did not start: see ${logFile}`);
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
