/**
 * Guard nodes: the first hops, the only nodes that see our address. Few, tested once, kept across restarts.
 */
import { toHex } from '../core/encoding';
import { log } from '../core/log';
import { hasNetwork } from '../core/page-globals';
import { getStoragePubKey } from '../core/pubkey';
import { AbortRetryError } from '../core/retry';
import type { HttpResponse } from '../shell/http';
import { encodeCall, postToNode } from './direct-requests';
import { memory } from './memory';
import { getSnodePoolFromDBOrFetchFromSeed, minSnodePoolCount } from './pool';
import { shuffled } from './random';
import { ed25519Str, type Snode } from './snode';
import { networkSurroundings } from './surroundings';

/** Swarm polling tells an offline machine by this text. */
export const ERROR_CODE_NO_CONNECT = 'ENETUNREACH: No network connection.';

/** Whether the system itself says that there is no network. All else may be the other end's fault. */
export function isNetworkDown(error: unknown): boolean {
  const { code = '' } = error as { code?: string };
  return ['ENETUNREACH', 'ENETDOWN'].includes(code);
}

const desiredGuardCount = 3;
const MAX_TEST_ROUNDS = 6;
const TEST_TIMEOUT_MS = 10_000;

/** Makes sure of three guards: those of the last run, or else a whole new selection. */
export async function getGuardNodeOrSelectNewOnes(): Promise<void> {
  if (memory.guardNodes.length === 0) {
    memory.guardNodes = await restoreGuardNodes();
  }
  if (memory.guardNodes.length < desiredGuardCount) {
    await selectGuardNodes();
  }
}

async function restoreGuardNodes(): Promise<Snode[]> {
  const stored = (await networkSurroundings.get().store.getGuardNodes()).map(
    guard => guard.ed25519PubKey,
  );
  if (stored.length === 0) {
    log.warn(
      'MivraSnodeAPI::getGuardNodeOrSelectNewOnes - no guard nodes in DB. Will be selecting new guards nodes...',
    );
    return [];
  }
  const pool = await getSnodePoolFromDBOrFetchFromSeed();
  const found = pool.filter(snode => stored.includes(snode.pubkey_ed25519));
  if (found.length < stored.length) {
    log.warn(
      `MivraSnodeAPI::getGuardNodeOrSelectNewOnes - could not find some guard nodes: ${found.length}/${stored.length} left`,
    );
  }
  return found;
}

export async function selectGuardNodes(): Promise<readonly Snode[]> {
  const pool = await getSnodePoolFromDBOrFetchFromSeed();
  log.info(`selectGuardNodes snodePool length: ${pool.length}`);
  if (pool.length < minSnodePoolCount) {
    throw failure(`Could not select guard nodes. Not enough nodes in the pool: ${pool.length}`);
  }

  const candidates = shuffled(pool);
  const passed: Snode[] = [];
  for (let round = 0; passed.length < desiredGuardCount; round += 1) {
    if (!hasNetwork()) {
      throw failure('selectedGuardNodes: offline');
    }
    if (round === MAX_TEST_ROUNDS) {
      throw failure(`selectGuardNodes stopping after attempts: ${MAX_TEST_ROUNDS}`);
    }
    log.info(`selectGuardNodes attempts: ${round}`);
    passed.push(...(await keepAnswering(candidates.splice(0, desiredGuardCount))));
  }

  const guards = passed.slice(0, desiredGuardCount);
  await setGuardNodes(guards);
  return guards;
}

function failure(text: string): Error {
  log.error(text);
  return new Error(text);
}

/** Those that answer a direct request now. */
export async function keepAnswering(candidates: readonly Snode[]): Promise<Snode[]> {
  const tests = await Promise.allSettled(candidates.map(testGuardNode));
  return candidates.filter((_, index) => {
    const test = tests[index];
    return test?.status === 'fulfilled' && test.value;
  });
}

/** Whether the node answers a direct request; what it answers does not matter. */
export async function testGuardNode(snode: Snode): Promise<boolean> {
  log.info(`Testing a candidate guard node ${ed25519Str(snode.pubkey_ed25519)}`);
  // Nobody reads the reply, and our own id would link this address to our account.
  const randomId = `c7${toHex(crypto.getRandomValues(new Uint8Array(32)))}`;
  log.info('insecureNodeFetch => plaintext for testGuardNode');

  let response: HttpResponse;
  try {
    response = await postToNode(snode, '/storage_rpc/v1', {
      headers: { 'Content-Type': 'application/json' },
      body: encodeCall('get_mnodes_for_pubkey', { pubKey: getStoragePubKey(randomId) }),
      timeoutMs: TEST_TIMEOUT_MS,
    });
  } catch (error) {
    if ((error as Error).name === 'TimeoutError') {
      log.warn('test timeout for node,', ed25519Str(snode.pubkey_ed25519));
    }
    if (isNetworkDown(error)) {
      log.warn('no network on node,', snode);
      throw new AbortRetryError(ERROR_CODE_NO_CONNECT);
    }
    return false;
  }

  const passed = response.status >= 200 && response.status <= 299;
  if (!passed) {
    log.info('Node failed the guard test:', snode);
  }
  return passed;
}

/** The node stays no guard, neither now nor after a restart. */
export async function removeGuardNode(snodeEd25519: string): Promise<void> {
  await setGuardNodes(memory.guardNodes.filter(guard => guard.pubkey_ed25519 !== snodeEd25519));
}

async function setGuardNodes(guards: readonly Snode[]): Promise<void> {
  memory.guardNodes = guards;
  await networkSurroundings.get().store.updateGuardNodes(guards.map(guard => guard.pubkey_ed25519));
}
