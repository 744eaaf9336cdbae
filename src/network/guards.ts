/**
 * Guard nodes: the first hops, the only nodes that see our address. Few, tested once, kept across restarts.
 */
import { DURATION } from '../core/constants';
import { toHex } from '../core/encoding';
import { log } from '../core/log';
import { hasNetwork } from '../core/page-globals';
import { allowOnlyOneAtATime } from '../core/promises';
import { getStoragePubKey } from '../core/pubkey';
import { AbortRetryError, retry } from '../core/retry';
import type { HttpResponse } from '../shell/http';
import { encodeCall, postToNode } from './direct-requests';
import { memory } from './memory';
import { getSnodePoolFromDBOrFetchFromSeed, minSnodePoolCount } from './pool';
import { shuffled } from './random';
import { ed25519Str, type Snode } from './snode';
import { showIsOnline } from './status-view';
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

const LINE_PATIENCE = { retries: 20, minTimeoutMs: 10 * DURATION.SECONDS, factor: 1 };

/** With a single one, one failing node would cut us off. While two are left, no other joins. */
export const MINIMUM_GUARD_COUNT = 2;

/** Makes sure of guards: those of the last run, or else a new selection. */
export async function getGuardNodeOrSelectNewOnes(): Promise<void> {
  if (memory.guardNodes.length >= MINIMUM_GUARD_COUNT) {
    return;
  }
  const known = await getKnownGuards();
  if (memory.guardNodes.length === 0 && known.length >= desiredGuardCount) {
    memory.guardNodes = known.slice(0, desiredGuardCount);
  } else {
    await selectGuardNodes();
  }
}

/** All that have served us and are still in the pool, the latest first. They have our address already. */
async function getKnownGuards(): Promise<Snode[]> {
  const pool = await getSnodePoolFromDBOrFetchFromSeed();
  return (await getStoredKeys()).flatMap(
    key => pool.find(snode => snode.pubkey_ed25519 === key) ?? [],
  );
}

/** Known guards that answer come first. Only where they are too few, others learn our address. */
export function selectGuardNodes(): Promise<readonly Snode[]> {
  return allowOnlyOneAtATime('selectGuardNodes', selectFromPool);
}

async function selectFromPool(): Promise<readonly Snode[]> {
  const pool = await getSnodePoolFromDBOrFetchFromSeed();
  log.info(`selectGuardNodes snodePool length: ${pool.length}`);
  if (pool.length < minSnodePoolCount) {
    throw failure(`Could not select guard nodes. Not enough nodes in the pool: ${pool.length}`);
  }

  const known = await getKnownGuards();
  const candidates = shuffled(pool.filter(snode => !known.includes(snode)));
  const passed = await waitForAnswers(known);
  if (known.length > 0 && passed.length === 0) {
    const next = await keepAnswering(candidates.splice(0, 1));
    if (next.length === 0) {
      throw failure('No guard answers');
    }
    // The line may be back only now. Then they all serve on.
    passed.push(...(await keepAnswering(known)), ...next);
  }
  for (let round = 0; passed.length < desiredGuardCount; round += 1) {
    if (!hasNetwork()) {
      throw failure('selectedGuardNodes: offline');
    }
    if (round === MAX_TEST_ROUNDS) {
      throw failure(`selectGuardNodes stopping after attempts: ${MAX_TEST_ROUNDS}`);
    }
    log.info(`selectGuardNodes attempts: ${round}`);
    const missing = desiredGuardCount - passed.length;
    passed.push(...(await keepAnswering(candidates.splice(0, missing))));
  }

  memory.guardNodes = passed.slice(0, desiredGuardCount);
  const keys = [...passed, ...known].map(snode => snode.pubkey_ed25519);
  await storeGuards([...new Set(keys)]);
  return memory.guardNodes;
}

/** When none answers, the line is down, as a rule. It gets some minutes before another node learns our address. */
async function waitForAnswers(known: readonly Snode[]): Promise<Snode[]> {
  const attempt = async () => {
    const answering = await keepAnswering(known);
    if (answering.length === 0 && known.length > 0) {
      showIsOnline(false);
      throw new Error('No guard answers');
    }
    return answering;
  };
  return retry(attempt, LINE_PATIENCE).catch(() => []);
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

/** It serves again when others fail. */
export function leaveOutGuard(guard: Snode): void {
  memory.guardNodes = memory.guardNodes.filter(other => other !== guard);
}

/** The node stays no guard, neither now nor after a restart. */
export async function forgetGuard(guard: Snode): Promise<void> {
  leaveOutGuard(guard);
  await storeGuards((await getStoredKeys()).filter(key => key !== guard.pubkey_ed25519));
}

async function getStoredKeys(): Promise<string[]> {
  return (await networkSurroundings.get().store.getGuardNodes()).map(guard => guard.ed25519PubKey);
}

function storeGuards(ed25519Keys: string[]): Promise<void> {
  return networkSurroundings.get().store.updateGuardNodes(ed25519Keys);
}
