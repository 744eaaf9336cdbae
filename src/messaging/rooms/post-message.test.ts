import { expect, onTestFinished, test, vi } from 'vitest';
import { InProcessWorker } from '../../../tests/support/utils-worker';
import { DURATION } from '../../core/constants';
import { startUtilsWorker } from '../../core/worker/bridge';
import { closeToast, getToasts } from '../../state/toasts';
import { postMessage } from './post-message';
import { uploadFileOpenGroupV2 } from './room-calls';
import { sendRoomRequestAsMember } from './room-token';

vi.mock('./room-token', () => ({ sendRoomRequestAsMember: vi.fn() }));
vi.mock('../../core/own-identity', async load => ({
  ...(await load<object>()),
  getIdentityKeyPair: async () => ({ privKey: new Uint8Array(32) }),
}));

startUtilsWorker.fill(() => new InProcessWorker());

const NOW = Date.now();
const post = { sender: `c7${'a'.repeat(64)}`, sentTimestamp: NOW, base64EncodedData: 'aGk=' };
const room = { serverUrl: 'http://rooms.test', roomId: 'main' };

test.each([
  ['its own time', NOW + 5000, NOW + 5000],
  ['years to come', NOW + 365 * DURATION.DAYS, NOW],
  ['what no calendar has', 1e300, NOW],
  ['no number', 'soon', NOW],
])('a post that its server dates with %s has a sound time', async (_name, timestamp, expected) => {
  const reply = { status_code: 200, message: { server_id: 7, timestamp } };
  vi.mocked(sendRoomRequestAsMember).mockResolvedValue(reply as never);
  expect(await postMessage(post, room, async () => true)).toEqual({
    serverId: 7,
    sentTimestamp: expected,
  });
});

test.each([
  [403, 'bannedFromRoom'],
  [404, 'roomIsGone'],
])('whoever gets a status of %i reads why nothing of theirs is taken', async (status, reason) => {
  vi.useFakeTimers();
  vi.stubGlobal('i18n', (key: string) => `text of ${key}`);
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    closeToast(reason);
  });
  vi.mocked(sendRoomRequestAsMember).mockResolvedValue({ status_code: status } as never);
  const shown = { id: reason, title: `text of ${reason}` };

  const posting = expect(postMessage(post, room, async () => true)).rejects.toThrow(shown.title);
  await vi.runAllTimersAsync();
  await posting;
  expect(getToasts()).toMatchObject([shown]);

  closeToast(reason);
  expect(await uploadFileOpenGroupV2(new Uint8Array(1), room)).toBeUndefined();
  expect(getToasts()).toMatchObject([shown]);
});
