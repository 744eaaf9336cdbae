import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { alice, bob, closeAccount, openAccount, us } from '../../../tests/support/conversations';
import { getToastIds, openScreenStore } from '../../../tests/support/screen-store';
import { clipboard } from '../../shell/page/clipboard';
import { getQuotedMessageToAnimate } from '../../state/timeline';
import { closeToast } from '../../state/toasts';
import { BlockedNumberController } from '../conversations/blocked-contacts';
import { getMessageById } from '../conversations/load-messages';
import { saveMessages } from '../conversations/save-messages';
import { type MessageSubject, messageOperations } from './message-operations';
import { openQuotedMessage } from './open-quoted-message';

beforeEach(async () => {
  getToastIds().forEach(closeToast);
  await openAccount(
    { id: alice, type: 'private', active_at: 2, isApproved: true, didApproveMe: true },
    { id: bob, type: 'private', active_at: 1, isApproved: true, didApproveMe: true },
  );
});
afterEach(closeAccount);

const received = { direction: 'incoming', text: 'hi', isDeletable: true } as const;
const sent = { ...received, direction: 'outgoing', isDeletableForEveryone: true } as const;
const inGroup = { conversationType: 'group' } as const;
const inRoom = { ...inGroup, isPublic: true, isDeletable: false } as const;

test.each<[string, Partial<MessageSubject>, string]>([
  ['a received message', received, 'Copy text, Reply, Select, Delete message for me'],
  ['a deleted one', { ...received, isDeleted: true }, 'Select, Delete message for me'],
  [
    'our own in a secret group',
    { ...sent, ...inGroup, status: 'read' },
    'Copy text, Reply, More Info, Select, Delete message for me, Delete for everyone',
  ],
  [
    'one on its way',
    { ...sent, status: 'sending' },
    'Copy text, Select, Delete message for me, Delete for everyone',
  ],
  [
    'one that failed',
    { ...sent, status: 'error' },
    'Copy text, More Info, Resend, Select, Delete message for me, Delete for everyone',
  ],
  ["somebody else's in a room", { ...received, ...inRoom }, 'Copy text, Reply'],
  [
    "somebody else's in a room that we moderate",
    { ...received, ...inRoom, isDeletable: true, weAreAdmin: true },
    'Copy text, Reply, Select, Ban User, Unban User, Add as Moderator',
  ],
  [
    "another moderator's there",
    { ...sent, ...inRoom, weAreAdmin: true, isSenderAdmin: true },
    'Copy text, Delete for everyone, Ban User, Unban User, Remove From Moderators',
  ],
  ['a payment', { ...received, ...inRoom, text: '', txnId: 'f00' }, 'Copy TxnID, Reply'],
])('the menu of %s', (_title, subject, labels) => {
  const offered = messageOperations.filter(({ isOffered }) => isOffered(subject as MessageSubject));
  const shown = offered.map(({ getLabel }) => getLabel(subject as MessageSubject));
  expect(shown.join(', ')).toBe(labels);
});

const write = (id: string, conversationId: string, source = conversationId) => ({
  ...{ id, conversationId, source, unread: 1 as const, sent_at: 5, received_at: 6, body: id },
  type: source === us ? ('outgoing' as const) : ('incoming' as const),
});

test('a quote leads to the message of its author, also in another conversation', async () => {
  const store = openScreenStore();
  await saveMessages([write('by us', alice, us), write('by Alice', alice), write('by Bob', bob)]);
  const quote = { messageId: '5', authorName: 'Bob', sender: bob };
  await openQuotedMessage(quote, alice);
  expect(getQuotedMessageToAnimate(store.getState())).toBe('by Bob');
  await openQuotedMessage({ ...quote, messageId: '6' }, alice);
  expect(getToastIds()).toEqual(['originalMessageNotFound']);
});

test.each([alice, bob])(
  'of what was sent to several at once, a quote leads to its own in %s',
  async id => {
    const store = openScreenStore();
    await saveMessages([write(alice, alice, us), write(bob, bob, us)]);
    await openQuotedMessage({ messageId: '5', authorName: 'You', sender: us }, id);
    expect(getQuotedMessageToAnimate(store.getState())).toBe(id);
  },
);

test('the copied text is the one that was written', async () => {
  await saveMessages([{ ...write('m', alice), body: 'see you' }]);
  const copied = vi.spyOn(clipboard, 'writeText').mockResolvedValue();
  const copy = messageOperations.find(({ icon }) => icon === 'copy');
  await copy?.run?.({ ...received, id: 'm', text: 'see\u00a0you' } as MessageSubject);
  expect(copied).toHaveBeenCalledExactlyOnceWith('see you');
});

test('whoever wants to reply in a group that they left hears why not', async () => {
  const reply = messageOperations.find(({ icon }) => icon === 'reply');
  await reply?.run?.({ ...received, ...inGroup, hasLeftGroup: true, id: 'm' } as MessageSubject);
  expect(getToastIds()).toContain('youLeftTheGroup');
});

test('nothing is sent again to a contact whom we blocked since it failed', async () => {
  const failed = { ...write('m', alice, us), errors: [{ message: 'no network' }] };
  await saveMessages([failed]);
  await BlockedNumberController.block(alice);
  const resend = messageOperations.find(({ icon }) => icon === 'resend');
  await resend?.run?.({ ...sent, id: 'm' } as MessageSubject);
  expect((await getMessageById('m'))?.hasErrors()).toBe(true);
  expect(getToastIds()).toContain('unblockToSend');
});
