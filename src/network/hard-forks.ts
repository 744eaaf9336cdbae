/**
 * Which network upgrades we have seen. They decide where closed-group messages are stored and polled. A flag turns true
 * once, for good.
 */
import { log } from '../core/log';
import { memory } from './memory';
import { networkSurroundings } from './surroundings';

type HardForkItem = 'hasSeenHardfork170' | 'hasSeenHardfork180';

export const getHasSeenHF170 = () => hasSeen('hasSeenHardfork170');
export const getHasSeenHF180 = () => hasSeen('hasSeenHardfork180');

async function hasSeen(id: HardForkItem): Promise<boolean> {
  const known = memory.hardForks.get(id);
  if (known !== undefined) {
    return known;
  }
  const stored = (await networkSurroundings.get().store.getItemById(id))?.value;
  if (typeof stored !== 'boolean') {
    await store(id, false);
    return false;
  }
  memory.hardForks.set(id, stored);
  return stored;
}

async function store(id: HardForkItem, value: boolean): Promise<void> {
  await networkSurroundings.get().store.createOrUpdateItem({ id, value });
  memory.hardForks.set(id, value);
}

/** The next read asks the store again. */
export function resetHardForkCachedValues(): void {
  memory.hardForks.clear();
}

/** Reads the version that storage nodes put into their replies. */
export async function handleHardforkResult(reply: unknown): Promise<void> {
  const seen170 = await getHasSeenHF170();
  const seen180 = await getHasSeenHF180();
  if (seen170 && seen180) {
    return;
  }
  const version = (reply as { hf?: unknown } | null)?.hf;
  if (!Array.isArray(version) || version.length !== 2) {
    return;
  }
  const [major, minor] = version;
  if (typeof major !== 'number' || typeof minor !== 'number') {
    return;
  }
  if (!seen170 && major >= 17) {
    log.info('[HF]: We just detected HF 17.0 on "retrieve"');
    await store('hasSeenHardfork170', true);
  }
  if (!seen180 && major >= 18) {
    log.info('[HF]: We just detected HF 18.0 on "retrieve"');
    await store('hasSeenHardfork180', true);
  }
}
