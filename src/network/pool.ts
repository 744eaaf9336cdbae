/**
 * The pool: every service node that we know. Guards, relays and the nodes that answer look-ups are drawn from it. It is
 * stored whole, so that a restart needs no seed node.
 */
import { log } from '../core/log';
import { pageGlobals } from '../core/page-globals';
import { memory, resetSnodeFailureCount } from './memory';
import { pickRandom } from './random';
import { fetchSnodePoolFromSeedNodeWithRetries } from './seed-nodes';
import { ed25519Str, isUsableSnode, type Snode } from './snode';
import { networkSurroundings } from './surroundings';

/** The least number of nodes that we work with. A load wants one more; a random draw is content with these. */
export const minSnodePoolCount = 12;
/** The least number of nodes that three lists must have in common to replace the pool. */
export const requiredSnodesForAgreement = 2 * minSnodePoolCount;

/**
 * The pool, loaded from the database or the seed nodes if it is too small. It may still be too small, or empty, when no
 * seed node can be reached.
 */
export async function getSnodePoolFromDBOrFetchFromSeed(
  countToAddToRequirement = 0,
): Promise<readonly Snode[]> {
  const tooSmall = minSnodePoolCount + countToAddToRequirement;
  if (memory.snodePool.length > tooSmall) {
    return memory.snodePool;
  }
  const stored = (await loadStoredPool()).filter(isUsableSnode);
  if (stored.length > tooSmall) {
    memory.snodePool = stored;
  } else {
    log.warn(
      `getSnodePoolFromDBOrFetchFromSeed: not enough snodes in db (${stored.length}), Fetching from seed node instead... `,
    );
    await fetchFromSeedWithRetriesAndWriteToDb();
  }
  return memory.snodePool;
}

async function loadStoredPool(): Promise<readonly unknown[]> {
  try {
    return (await networkSurroundings.get().store.getSnodePoolFromDb()) ?? [];
  } catch (error) {
    log.error('The stored pool cannot be read:', error);
    return [];
  }
}

/** Never fails: without a seed node the pool stays as it is. */
export async function fetchFromSeedWithRetriesAndWriteToDb(): Promise<void> {
  const seedNodes = pageGlobals.getSeedNodeList?.() ?? [];
  if (seedNodes.length === 0) {
    log.error(
      'MivraSnodeAPI:::fetchFromSeedWithRetriesAndWriteToDb - getSeedNodeList has not been loaded yet',
    );
    return;
  }
  try {
    await replaceSnodePool(await fetchSnodePoolFromSeedNodeWithRetries(seedNodes));
  } catch (error) {
    log.error(
      'MivraSnodeAPI:::fetchFromSeedWithRetriesAndWriteToDb - Failed to fetch snode poll from seed node with retries. Error:',
      error,
    );
  }
}

/** Failures counted so far speak of the old pool and end with it. Paths and guards stay. */
export async function replaceSnodePool(snodes: readonly Snode[]): Promise<void> {
  memory.snodePool = snodes;
  await storeSnodePool();
  resetSnodeFailureCount();
}

export const getRandomSnodePool = () => getSnodePoolFromDBOrFetchFromSeed();

/** A node drawn from those outside the list. */
export async function getRandomSnode(
  excludingEd25519Snode: readonly string[] = [],
): Promise<Snode> {
  const requiredCount = minSnodePoolCount + excludingEd25519Snode.length;
  if (memory.snodePool.length < requiredCount) {
    await getSnodePoolFromDBOrFetchFromSeed(excludingEd25519Snode.length);
    if (memory.snodePool.length < requiredCount) {
      const shortage = `getRandomSnode: failed to fetch snodes from seed. Current pool: ${memory.snodePool.length}, required count: ${requiredCount}`;
      log.warn(shortage);
      throw new Error(shortage);
    }
  }
  const drawn = pickRandom(
    memory.snodePool.filter(snode => !excludingEd25519Snode.includes(snode.pubkey_ed25519)),
  );
  if (!drawn) {
    throw new Error(`Not enough snodes with excluding length ${excludingEd25519Snode.length}`);
  }
  return drawn;
}

/** Never refills the pool: the next load or draw does when it must. */
export async function dropSnodeFromSnodePool(snodeEd25519: string): Promise<void> {
  const remaining = memory.snodePool.filter(snode => snode.pubkey_ed25519 !== snodeEd25519);
  if (remaining.length === memory.snodePool.length) {
    return;
  }
  memory.snodePool = remaining;
  log.warn(
    `Droppping ${ed25519Str(snodeEd25519)} from snode pool. ${remaining.length} snodes remaining in randomPool`,
  );
  await storeSnodePool();
}

function storeSnodePool(): Promise<void> {
  return networkSurroundings.get().store.updateSnodePoolOnDb(JSON.stringify(memory.snodePool));
}
