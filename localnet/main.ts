/** The command `npm run localnet`. */
import { once } from 'node:events';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { createControlServer } from './control';
import { type LocalNetwork, type LocalNetworkOptions, startLocalNetwork } from './index';
import { listen } from './listeners';

const HELP = `A whole network on this machine: seeds, service nodes and their swarms.

npm run localnet -- [OPTIONS]

  --write FILE      where to write the network file that the program reads
                    (build/localnet.json)
  --nodes N         how many service nodes (30)
  --state DIR       keep nodes, messages, rooms and files in this folder across restarts
  --linger SECONDS  end when nobody has asked anything for so long
  --releases DIR    serve the releases in this folder, as npm run package writes it
  --release-key KEY their public key
  --help            this text

Prints "ready" and the path of the network file. Ends on SIGTERM and Ctrl+C.`;

const USUAL_SEED_PORTS = { mainnet: 29095, testnet: 19095 };
const USUAL_CONTROL_PORT = 29096;
const USUAL_RELEASE_PORT = 29097;

try {
  await main();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}

async function main(): Promise<void> {
  const { values } = parseArgs({
    options: {
      write: { type: 'string', default: 'build/localnet.json' },
      nodes: { type: 'string' },
      state: { type: 'string' },
      linger: { type: 'string' },
      releases: { type: 'string' },
      'release-key': { type: 'string' },
      help: { type: 'boolean' },
    },
  });
  if (values.help) {
    console.log(HELP);
    return;
  }
  const linger = numberFrom('linger', values.linger);
  const network = await startLocalNetwork({
    nodes: numberFrom('nodes', values.nodes),
    state: values.state,
    seedPorts: USUAL_SEED_PORTS,
    turn: true,
    releases: releasesFrom(values.releases, values['release-key']),
  });
  const control = createControlServer(network);
  try {
    const port = await listen(control, '127.0.0.1', USUAL_CONTROL_PORT);
    console.log(`control http://127.0.0.1:${port}`);

    const file = path.resolve(values.write);
    await network.writeConfiguration(file);
    console.log(`ready ${file}`);

    await Promise.race([
      once(process, 'SIGTERM'),
      once(process, 'SIGINT'),
      ...(process.env.npm_lifecycle_event === 'localnet' ? [parentGone()] : []),
      ...(linger === undefined ? [] : [quiet(network, linger)]),
    ]);
  } finally {
    control.close();
    control.closeAllConnections();
    await network.close();
  }
}

/** npm hands a SIGTERM to the shell between us, which ends without passing it on. */
async function parentGone(): Promise<void> {
  const parent = process.ppid;
  while (process.ppid === parent) {
    await sleep(1000, undefined, { ref: false });
  }
}

async function quiet(network: LocalNetwork, seconds: number): Promise<void> {
  let left = seconds;
  while (left > 0) {
    await sleep(left * 1000, undefined, { ref: false });
    left = seconds - network.secondsSinceLastRequest();
  }
}

function releasesFrom(
  folder: string | undefined,
  publicKey: string | undefined,
): LocalNetworkOptions['releases'] {
  if (folder === undefined && publicKey === undefined) {
    return undefined;
  }
  if (folder === undefined || !/^[0-9a-f]{64}$/.test(publicKey ?? '')) {
    throw new Error('--releases and --release-key go together, and a key has 64 hex digits');
  }
  return { folder, publicKey: `${publicKey}`, port: USUAL_RELEASE_PORT };
}

function numberFrom(name: string, text: string | undefined): number | undefined {
  if (text === undefined) {
    return undefined;
  }
  const number = Number(text);
  if (text.trim() === '' || !(number > 0)) {
    throw new Error(`--${name} takes a number above zero, not "${text}"`);
  }
  return number;
}
