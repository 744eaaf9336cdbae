import { beforeEach, expect, test, vi } from 'vitest';
import { fillPart } from '../../tests/support/fill-part';
import { createMemoryNetworkStore, type MemoryNetworkStore } from '../../tests/support/network';
import {
  getHasSeenHF170,
  getHasSeenHF180,
  handleHardforkResult,
  resetHardForkCachedValues,
} from './hard-forks';
import { forgetNetwork } from './memory';
import { networkSurroundings } from './surroundings';

let store: MemoryNetworkStore;

beforeEach(() => {
  forgetNetwork();
  store = createMemoryNetworkStore();
  fillPart(networkSurroundings, { store });
});

test.each<[unknown, boolean, boolean]>([
  [null, false, false],
  [{}, false, false],
  [{ hf: [18] }, false, false],
  [{ hf: [18, 0, 0] }, false, false],
  [{ hf: ['18', 0] }, false, false],
  [{ hf: [16, 9] }, false, false],
  [{ hf: [17, 0] }, true, false],
  [{ hf: [18, 0] }, true, true],
  [{ hf: [19, 1] }, true, true],
])('after the reply %j hard fork 17.0 is seen: %s, 18.0: %s', async (reply, seen170, seen180) => {
  await handleHardforkResult(reply);

  expect([await getHasSeenHF170(), await getHasSeenHF180()]).toEqual([seen170, seen180]);
  resetHardForkCachedValues();
  expect([await getHasSeenHF170(), await getHasSeenHF180()]).toEqual([seen170, seen180]);
});

test('asks the store once for each flag', async () => {
  const read = vi.spyOn(store, 'getItemById');

  await handleHardforkResult({ hf: [18, 0] });
  await handleHardforkResult({ hf: [17, 0] });

  expect(await getHasSeenHF180()).toBe(true);
  expect(read).toHaveBeenCalledTimes(2);
  resetHardForkCachedValues();
  await getHasSeenHF180();
  expect(read).toHaveBeenCalledTimes(3);
});
