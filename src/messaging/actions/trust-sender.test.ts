import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bob, closeAccount, openAccount, room } from '../../../tests/support/conversations';
import { MessageModel } from '../conversations/message';
import { queueAttachmentDownloads } from '../receiving/attachment-downloads';
import { fetchFilesOfMessage } from './trust-sender';

vi.mock('../receiving/attachment-downloads');

beforeEach(() => openAccount({ id: room, type: 'group' }));
afterEach(closeAccount);

test('the user gets a file of a room though nobody knows who posted it', async () => {
  const post = { conversationId: room, source: bob, type: 'incoming', isPublic: true } as const;
  const message = new MessageModel({ ...post, attachments: [{ id: '1' }] });
  await message.commit();
  await fetchFilesOfMessage(message.id);
  expect(queueAttachmentDownloads).toHaveBeenCalled();
});
