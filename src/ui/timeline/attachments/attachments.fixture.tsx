import { useSelector } from 'react-redux';
import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { drawPicture, makeAttachment } from '../../../../tests/support/pictures';
import { makeConversation, makeMessage } from '../../../../tests/support/props';
import { OUR_ID } from '../../../../tests/support/stage';
import { conversationAdded, openConversationExternal } from '../../../state/conversations';
import type { PropsForMessage } from '../../../state/message-props';
import type { MivraStore, StoreState } from '../../../state/store';
import { getMessageRow } from '../../../state/timeline';
import { AudioPlayerProvider } from '../../media/AudioPlayer';
import { MessageContent } from '../bubble/MessageContent';
import { AudioPlayerWithEncryptedFile } from '../voice/AudioPlayerWithEncryptedFile';

const MAREN = `c7${'a'.repeat(64)}`;

type Files = Partial<PropsForMessage> & Pick<PropsForMessage, 'attachments'>;

function show(store: MivraStore, messages: readonly Files[]) {
  for (const id of [OUR_ID, MAREN]) {
    store.dispatch(conversationAdded({ id, data: makeConversation({ id }) }));
  }
  const initialMessages = messages.map((message, index) =>
    makeMessage({
      id: `m${index}`,
      convoId: MAREN,
      text: undefined,
      isTrustedForAttachmentDownload: true,
      ...(message.direction === 'outgoing' && { sender: OUR_ID }),
      ...message,
    }),
  );
  store.dispatch(
    openConversationExternal({
      conversationKey: MAREN,
      firstUnreadIdOnOpen: undefined,
      mostRecentMessageIdOnOpen: null,
      initialMessages,
    }),
  );
  return (
    <div
      style={{ alignItems: 'flex-start', display: 'flex', flexWrap: 'wrap', gap: 12, padding: 20 }}
    >
      {initialMessages.map(({ propsForMessage: { id } }) => (
        <Shown key={id} messageId={id} />
      ))}
    </div>
  );
}

function Shown({ messageId }: { readonly messageId: string }) {
  const message = useSelector((state: StoreState) => getMessageRow(state, messageId));
  return message && <MessageContent message={message} />;
}

const photos = (count: number) =>
  Array.from({ length: count }, (_, index) => makeAttachment({ url: drawPicture(index) }));

const pdf = { contentType: 'application/pdf', fileName: 'Ferry timetable.pdf', fileSize: '48 KB' };
const clip = {
  contentType: 'video/mp4',
  url: 'clip',
  screenshot: { url: drawPicture(4) },
  thumbnail: { url: drawPicture(4) },
};

export default {
  pictures: store =>
    show(store, [
      { attachments: photos(1) },
      { attachments: [makeAttachment(clip)] },
      { attachments: photos(2), direction: 'outgoing' },
      { attachments: photos(3), direction: 'outgoing' },
      { attachments: photos(4) },
      { attachments: photos(5), direction: 'outgoing' },
      { attachments: photos(7) },
    ]),
  'pictures with words': store =>
    show(store, [
      { attachments: photos(1), text: 'Look what was in the shed.' },
      { attachments: photos(3), text: 'The jetty at six.', direction: 'outgoing' },
    ]),
  'a lone GIF, and a lost one': store =>
    show(store, [
      { attachments: [makeAttachment({ url: drawPicture(3), contentType: 'image/gif' })] },
      {
        attachments: [makeAttachment({ contentType: 'image/gif', error: true })],
        direction: 'outgoing',
      },
    ]),
  files: store =>
    show(store, [
      { attachments: [makeAttachment({ ...pdf, url: 'timetable' })] },
      { attachments: [makeAttachment({ ...pdf, pending: true })], direction: 'outgoing' },
      { attachments: [makeAttachment({ ...pdf, error: true })] },
      {
        attachments: [
          makeAttachment({
            ...pdf,
            fileName: 'Everything that the harbour office sent us since last summer.tar.gz',
            url: 'archive',
          }),
        ],
        text: 'Here it is',
      },
      { attachments: [...photos(1), makeAttachment({ ...pdf, url: 'timetable' })] },
    ]),
  'with reactions': store =>
    show(
      store,
      [makeAttachment({ ...pdf, fileName: 'notes.txt', url: 'notes' }), ...photos(1)].map(file => ({
        attachments: [file],
        reacts: { '🐳': { count: 1, index: 0, senders: { [OUR_ID]: 'r' } } },
      })),
    ),
  recordings: store => {
    const recording = makeAttachment({ contentType: 'audio/mp3', url: 'blob:note', size: 9000 });
    return (
      <AudioPlayerProvider>
        {show(store, [
          { attachments: [recording] },
          { attachments: [recording], direction: 'outgoing' },
        ])}
        <div style={{ maxWidth: 380, padding: 20 }}>
          <AudioPlayerWithEncryptedFile messageId="m0" attachment={recording} />
        </div>
      </AudioPlayerProvider>
    );
  },
  'on their way': store =>
    show(store, [
      { attachments: [makeAttachment({ pending: true })] },
      { attachments: [...photos(2), makeAttachment({ pending: true })] },
    ]),
  'of a stranger': store =>
    show(
      store,
      ['image/png', 'audio/mp3', 'video/mp4', 'application/pdf'].map(contentType => ({
        attachments: [makeAttachment({ contentType })],
        isTrustedForAttachmentDownload: false,
      })),
    ),
  'of a stranger, with words': store =>
    show(store, [
      {
        attachments: [makeAttachment({})],
        isTrustedForAttachmentDownload: false,
        text: 'Look what was in the shed.',
      },
    ]),
} satisfies Fixtures;
