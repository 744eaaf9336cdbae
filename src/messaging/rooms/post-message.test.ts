import { expect, test, vi } from 'vitest';
import { DURATION } from '../../core/constants';
import { postMessage } from './post-message';
import { sendRoomRequestAsMember } from './room-token';

vi.mock('./room-token', () => ({ sendRoomRequestAsMember: vi.fn() }));
vi.mock('../../core/own-identity', async load => ({
  ...(await load<object>()),
  getIdentityKeyPair: async () => ({ privKey: new Uint8Array(32) }),
}));

const NOW = Date.now();

test.each([
  ['its own time', NOW + 5000, NOW + 5000],
  ['years to come', NOW + 365 * DURATION.DAYS, NOW],
  ['what no calendar has', 1e300, NOW],
  ['no number', 'soon', NOW],
])('a post that its server dates with %s has a sound time', async (_name, timestamp, expected) => {
  const reply = { status_code: 200, message: { server_id: 7, timestamp } };
  vi.mocked(sendRoomRequestAsMember).mockResolvedValue(reply as never);
  const post = { sender: `c7${'a'.repeat(64)}`, sentTimestamp: NOW, base64EncodedData: 'aGk=' };
  const room = { serverUrl: 'http://rooms.test', roomId: 'main' };
  expect(await postMessage(post, room, async () => true)).toEqual({
    serverId: 7,
    sentTimestamp: expected,
  });
});
