import { expect, test } from 'vitest';
import type { AttachmentRecord } from '../../data/message-record';
import { getAttachmentMetadata, isFile, isVisualMedia, isVoiceMessage } from './kinds';

test.each<[AttachmentRecord, string]>([
  [{ contentType: 'audio/aac', flags: 1, fileName: 'a.aac' }, 'voice message'],
  [{ contentType: 'audio/mp3' }, 'voice message'],
  [{ flags: 1 }, 'voice message'],
  [{ contentType: 'audio/mp3', fileName: 'a.mp3' }, 'file'],
  [{ contentType: 'audio/aiff' }, 'file'],
  [{ contentType: '' }, 'file'],
  [{ contentType: null as unknown as string }, 'file'],
  [{ contentType: 'image/JPG' }, 'visual media'],
  [{ contentType: 'video/mp4' }, 'visual media'],
  [{}, 'nothing'],
])('%j is: %s', (attachment, kind) => {
  const kinds = [
    isVoiceMessage(attachment) && 'voice message',
    isVisualMedia(attachment) && 'visual media',
    isFile(attachment) && 'file',
  ];
  expect(kinds.filter(Boolean)).toEqual(kind === 'nothing' ? [] : [kind]);
});

test('a message is found by its media and by its files', () => {
  const image = { contentType: 'image/jpeg' };
  const file = { contentType: 'whatever' };
  expect(
    [[], [image], [file], [file, image], [{}]].map(attachments =>
      Object.values(getAttachmentMetadata({ attachments })),
    ),
  ).toEqual([
    [0, 0, 0],
    [1, 0, 1],
    [1, 1, 0],
    [1, 1, 1],
    [1, 0, 0],
  ]);
});
