import type { ReactNode } from 'react';
import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { drawPicture, makeAttachment } from '../../../../tests/support/pictures';
import type { MediaItem } from '../../../state/conversations';
import type { PropsForAttachment } from '../../../state/message-props';
import { DocumentListItem } from './DocumentListItem';
import { MediaGallery } from './MediaGallery';

const makeItem = (index: number, props: Partial<PropsForAttachment>): MediaItem => {
  const attachment = makeAttachment(props);
  return {
    index,
    contentType: attachment.contentType ?? '',
    thumbnailObjectUrl: attachment.url,
    messageTimestamp: new Date(2018, 3, 12 + index).getTime(),
    messageSender: '',
    messageId: '',
    attachment,
  };
};

const media = [
  makeItem(0, { url: drawPicture(0) }),
  makeItem(1, { url: drawPicture(1), contentType: 'video/mp4' }),
  makeItem(2, { url: drawPicture(2) }),
  makeItem(3, { url: '', contentType: 'video/mp4' }),
  makeItem(4, { url: drawPicture(4), contentType: 'image/tiff' }),
];

const inPanel = (content: ReactNode) => (
  <div
    style={{
      background: 'var(--color-conversation-list)',
      display: 'grid',
      gap: 10,
      padding: 16,
      width: 300,
    }}
  >
    {content}
  </div>
);

export default {
  'pictures and videos': () => inPanel(<MediaGallery media={media} documents={[]} fullView />),
  documents: () =>
    inPanel(
      <div>
        {[
          { fileName: 'plan.pdf', fileSize: '1.5 KB', url: 'plan' },
          { fileName: 'The ladder, the gutter and the birch that grows in it.docx', url: 'ladder' },
          { fileName: null, contentType: 'application/zip', fileSize: null },
          { fileName: 'tides.csv', fileSize: '2 KB', pending: true },
        ].map((file, index) => (
          <DocumentListItem key={file.fileName ?? ''} mediaItem={makeItem(index, file)} />
        ))}
      </div>,
    ),
  nothing: () => inPanel(<MediaGallery media={[]} documents={[]} />),
} satisfies Fixtures;
