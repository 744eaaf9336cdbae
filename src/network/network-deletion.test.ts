import { afterEach, expect, test, vi } from 'vitest';
import { makeSnodes } from '../../tests/support/network';
import { forceNetworkDeletion } from './network-deletion';
import { snodeRpc } from './rpc';

vi.mock('../core/own-identity', () => ({
  getOurPubKeyStrFromCache: () => 'us',
  getUserED25519KeyPair: async () => ({}),
}));
vi.mock('./swarms', () => ({ getSwarmFor: async () => makeSnodes(3) }));
vi.mock('./rpc', async importOriginal => ({
  ...(await importOriginal<typeof import('./rpc')>()),
  snodeRpc: vi.fn(() => new Promise(() => {})),
}));

afterEach(() => void vi.useRealTimers());

test('a silent network is given up after two members, within about a minute', async () => {
  vi.useFakeTimers();
  const outcome = vi.fn();
  forceNetworkDeletion().then(outcome);
  await vi.advanceTimersByTimeAsync(61_000);
  expect(outcome).toHaveBeenCalledWith(null);
  const asked = vi.mocked(snodeRpc).mock.calls.map(([{ targetNode }]) => targetNode.pubkey_ed25519);
  expect(new Set(asked).size).toBe(2);
});
