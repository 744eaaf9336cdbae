import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  alice,
  bob,
  closeAccount,
  group,
  openAccount,
  us,
} from '../../../tests/support/conversations';
import { Storage } from '../../data/item-store';
import { BlockedNumberController } from '../conversations/blocked-contacts';
import { sendDataExtractionNotification } from './data-extraction';
import { getMessageQueue } from './message-queue';

beforeEach(async () => {
  await openAccount(
    { id: alice, type: 'private', isApproved: true },
    { id: bob, type: 'private' },
    { id: group, type: 'group', is_medium_group: true },
  );
  await Storage.put('read-receipt-setting', true);
});
afterEach(closeAccount);

async function isTold(conversationId: string, sender: string): Promise<boolean> {
  const send = vi.spyOn(getMessageQueue(), 'sendToPubKey').mockReset().mockResolvedValue();
  await sendDataExtractionNotification(conversationId, sender, 5);
  return send.mock.calls.length > 0;
}

test('a contact hears that we saved a file of theirs', async () => {
  expect(await isTold(alice, alice)).toBe(true);
});

test.each([
  ['is our own', alice, us, async () => {}],
  ['came in a group', group, alice, async () => {}],
  ['came from a stranger', bob, bob, async () => {}],
  ['came from somebody blocked', alice, alice, () => BlockedNumberController.block(alice)],
  ['was read in secret', alice, alice, () => Storage.put('read-receipt-setting', false)],
])('nobody hears that we saved a file that %s', async (_name, id, sender, prepare) => {
  await prepare();
  expect(await isTold(id, sender)).toBe(false);
});
