import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { alice, closeAccount, get, openAccount } from '../../../tests/support/conversations';
import { deleteExternalMessageFiles } from '../attachments/stored-files';
import { getMessageById } from './load-messages';
import type { MessageModel } from './message';
import { removeMessage } from './remove-messages';

vi.mock('../attachments/stored-files', { spy: true });

beforeEach(() => openAccount({ id: alice, type: 'private' }));
afterEach(closeAccount);

const load = async (id: string) => (await getMessageById(id)) as MessageModel;
const arrive = (message: MessageModel) => {
  message.set({ attachments: [{ path: 'aa/aa' }] });
  return message.commit();
};
const read = (message: MessageModel) => message.markRead(5);
const fail = (message: MessageModel) => message.saveErrors(new Error('first'));
const failAgain = (message: MessageModel) => message.saveErrors(new Error('second'));

test.each([
  ['a photo that arrives while it is read', arrive, read],
  ['two errors at once', fail, failAgain],
])('two models of one message lose nothing: %s', async (_what, one, other) => {
  const { id } = await get(alice).addSingleIncomingMessage({
    source: alice,
    sent_at: 5,
    unread: 1,
  });
  const models = await Promise.all([load(id), load(id)]);
  await Promise.all([one(models[0]), other(models[1])]);
  const { attachments, unread, errors = [] } = (await load(id)).attributes;
  expect(one === arrive ? [attachments, unread] : errors.map(({ message }) => message)).toEqual(
    one === arrive ? [[{ path: 'aa/aa' }], 0] : ['second', 'first'],
  );
});

test('a deleted message does not come back with a model of it', async () => {
  const { id } = await get(alice).addSingleIncomingMessage({
    source: alice,
    sent_at: 5,
    unread: 1,
  });
  const message = await load(id);
  await Promise.all([get(alice).reading.markReadBouncy(Date.now()), removeMessage(id)]);
  await arrive(message);
  expect(await getMessageById(id)).toBeNull();
});

test('a photo that came since a message was loaded goes when its sender takes it back', async () => {
  const { id } = await get(alice).addSingleIncomingMessage({ source: alice, sent_at: 5 });
  const message = await load(id);
  await arrive(await load(id));
  await message.markAsDeleted();
  expect(deleteExternalMessageFiles).toHaveBeenCalledWith(
    expect.objectContaining({ attachments: [{ path: 'aa/aa' }] }),
  );
});
