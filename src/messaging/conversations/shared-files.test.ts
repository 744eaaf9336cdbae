import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  alice,
  closeAccount,
  filesFolder,
  openAccount,
  us,
} from '../../../tests/support/conversations';
import type { AttachmentRecord, MessageAttributes } from '../../data/message-record';
import { getAttachmentMetadata } from '../attachments/kinds';
import { saveMessages } from './save-messages';
import { getMediaGalleryProps } from './shared-files';

beforeEach(() => openAccount({ id: alice, type: 'private' }));
afterEach(closeAccount);

const photo = { contentType: 'image/jpeg', path: 'photo', thumbnail: { path: 'small' } };

test('pictures and documents are listed with the newest first, without what cannot be shown', async () => {
  const share = (
    id: string,
    received_at: number,
    attachments: AttachmentRecord[],
    message: Partial<MessageAttributes> = {},
  ) => ({
    id,
    conversationId: alice,
    source: alice,
    received_at,
    attachments,
    ...getAttachmentMetadata({ attachments }),
    ...message,
  });
  await saveMessages([
    share('photos', 1, [photo, { ...photo, pending: true }, photo], { type: 'incoming' }),
    share('ours', 2, [photo], { type: 'outgoing', sent_at: 7 }),
    share('song', 3, [{ contentType: 'audio/mpeg', fileName: 'song.mp3' }]),
    share('sound', 4, [{ contentType: 'audio/aiff', fileName: 'sound.aiff' }]),
    share('plan', 5, [{ contentType: 'application/pdf', fileName: 'plan.pdf' }]),
    share('voice', 6, [{ contentType: 'audio/mp3', flags: 1 }]),
    share('scan', 7, [{ contentType: 'image/tiff', fileName: 'scan.tiff', path: 'scan' }, photo]),
  ]);
  const { media, documents } = await getMediaGalleryProps(alice);
  expect(media).toMatchObject([
    { messageId: 'scan', index: 0 },
    { messageId: 'ours', index: 0, messageSender: us, messageTimestamp: 7 },
    { messageId: 'photos', index: 0, messageSender: alice, messageTimestamp: 1 },
    {
      messageId: 'photos',
      index: 1,
      objectURL: `${filesFolder}/photo`,
      thumbnailObjectUrl: `${filesFolder}/small`,
    },
  ]);
  expect(documents.map(({ attachment }) => attachment.fileName)).toEqual([
    'scan.tiff',
    'plan.pdf',
    'sound.aiff',
  ]);
});
