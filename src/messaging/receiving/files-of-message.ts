/** Where files stand in a message: its attachments, the pictures of its links, the thumbnails that it quotes. */
import type { AttachmentRecord, MessageAttributes } from '../../data/message-record';
import type { AttachmentDownloadJob } from '../../data/records';

export type Place = Pick<AttachmentDownloadJob, 'type' | 'index'>;

type Files = Pick<MessageAttributes, 'attachments' | 'preview' | 'quote'>;

export function listFiles(
  message: Files,
): { readonly place: Place; readonly file: AttachmentRecord }[] {
  const lists: Record<Place['type'], readonly unknown[] | undefined> = {
    attachment: message.attachments,
    preview: message.preview,
    quote: message.quote?.attachments,
  };
  return Object.entries(lists).flatMap(([type, list]) =>
    [...(list?.keys() ?? [])].flatMap(index => {
      const place = { type, index } as Place;
      const file = getFile(message, place);
      return file ? { place, file } : [];
    }),
  );
}

export function getFile(
  { attachments, preview, quote }: Files,
  { type, index }: Place,
): AttachmentRecord | null | undefined {
  switch (type) {
    case 'attachment':
      return attachments?.[index];
    case 'preview':
      return preview?.[index]?.image;
    case 'quote':
      return quote?.attachments?.[index]?.thumbnail;
  }
}

/** What changes of the message when a file takes a place that has one. */
export function replaceFile(
  { attachments = [], preview = [], quote }: Files,
  { type, index }: Place,
  file: AttachmentRecord,
): Files {
  switch (type) {
    case 'attachment':
      return { attachments: attachments.with(index, file) };
    case 'preview':
      return { preview: preview.with(index, { ...preview[index], image: file }) };
    case 'quote': {
      const quoted = quote?.attachments ?? [];
      const changed = quoted.with(index, { ...quoted[index], thumbnail: file });
      return { quote: quote && { ...quote, attachments: changed } };
    }
  }
}
