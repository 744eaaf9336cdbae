import type { ReactNode } from 'react';
import { useSelector } from 'react-redux';
import rooms from '../../../localnet/default-rooms.json';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation, makeMessage } from '../../../tests/support/props';
import { OUR_ID } from '../../../tests/support/stage';
import type { ConversationModelProps } from '../../state/conversation-props';
import {
  conversationAdded,
  openConversationExternal,
  toggleSelectedMessageId,
} from '../../state/conversations';
import { updateDefaultRooms } from '../../state/default-rooms';
import type { MessageModelProps, PropsForMessage } from '../../state/message-props';
import type { MivraStore } from '../../state/store';
import { getSortedMessagesTypesOfSelectedConversation } from '../../state/timeline';
import { MessageMoreInfoModal } from './details/MessageMoreInfoModal';
import { TimelineEntry } from './entries/TimelineEntry';
import { MessageDateBreak } from './MessageDateBreak';
import { ReactListModal } from './reactions/ReactListModal';

const idOf = (letter: string) => `c7${letter.repeat(64)}`;
const MAREN = idOf('a');
const EMIL = idOf('b');
const PRIYA = idOf('d');
const GROUP = idOf('9');

const TODAY = new Date().setHours(8, 5, 0, 0);
const MINUTE = 60_000;

/** Takes the messages oldest first, a minute apart. */
function show(
  store: MivraStore,
  conversation: ConversationModelProps,
  messages: readonly MessageModelProps[],
): ReactNode {
  const people = [
    makeConversation({ id: OUR_ID, isMe: true, profileName: 'Jonas' }),
    makeConversation({ id: MAREN, profileName: 'Maren' }),
    makeConversation({ id: EMIL, profileName: 'Emil' }),
    makeConversation({ id: PRIYA, profileName: 'Priya', isVynHolder: true }),
    conversation,
  ];
  for (const data of people) {
    store.dispatch(conversationAdded({ id: data.id, data }));
  }
  store.dispatch(
    openConversationExternal({
      conversationKey: conversation.id,
      firstUnreadIdOnOpen: undefined,
      mostRecentMessageIdOnOpen: null,
      initialMessages: messages.toReversed(),
    }),
  );
  return <Timeline />;
}

function Timeline() {
  const entries = useSelector(getSortedMessagesTypesOfSelectedConversation);
  return (
    <div
      style={{ display: 'flex', flexDirection: 'column-reverse', padding: '0 20px', width: 585 }}
    >
      {entries.flatMap(({ message, showDateBreak }) => {
        const { messageId } = message.props;
        return [
          <TimelineEntry key={messageId} {...message} />,
          showDateBreak && (
            <MessageDateBreak
              key={`day-${messageId}`}
              timestamp={showDateBreak}
              messageId={messageId}
            />
          ),
        ];
      })}
    </div>
  );
}

type Text = Partial<PropsForMessage> & { readonly text?: string };

const write =
  (convoId: string) =>
  (messages: readonly Text[]): MessageModelProps[] =>
    messages.map((message, index) =>
      makeMessage({
        id: `m${index}`,
        convoId,
        timestamp: TODAY + index * MINUTE,
        ...(message.sender === OUR_ID && { direction: 'outgoing', status: 'sent' }),
        ...message,
      }),
    );

const chat = makeConversation({ id: MAREN, profileName: 'Maren' });
const group = makeConversation({
  id: GROUP,
  type: 'group',
  name: 'Lake House',
  groupAdmins: [PRIYA],
});

const react = (...emoji: string[]): PropsForMessage['reacts'] =>
  Object.fromEntries(
    emoji.map((each, index) => [
      each,
      { index, count: index === 0 ? 3 : 1, senders: { [EMIL]: '', [OUR_ID]: '', [MAREN]: '' } },
    ]),
  );

const quoteOf = (sender: string, text: string) => ({
  sender,
  messageId: '1',
  authorName: sender === OUR_ID ? 'You' : 'Maren',
  isFromMe: sender === OUR_ID,
  text,
});

const row = { messageId: '', isUnread: false };
const notice = (
  id: string,
  props: Omit<MessageModelProps, 'propsForMessage'>,
  sender = MAREN,
): MessageModelProps =>
  makeMessage(
    {
      id,
      convoId: GROUP,
      sender,
      direction: sender === OUR_ID ? 'outgoing' : 'incoming',
      timestamp: TODAY + id.charCodeAt(0) * MINUTE,
      text: undefined,
    },
    props,
  );

const fileOf = (contentType: string, fileName: string | null = null) => ({
  contentType,
  fileName,
  isVoiceMessage: contentType.startsWith('audio'),
  thumbnail: null,
});

export default {
  chat: store =>
    show(
      store,
      chat,
      write(MAREN)([
        { text: 'The key is under the blue pot. Third step, left side.' },
        {
          sender: OUR_ID,
          text: 'Found the map too. Somebody drew a whale on it.',
          reacts: react('🐳', '😂'),
          status: 'read',
        },
        { sender: OUR_ID, text: 'Morning. The ferry runs on time again.' },
        {
          text: 'That was Emil, when he was four. It stays.',
          quote: quoteOf(OUR_ID, 'Found the map too. Somebody drew a whale on it.'),
        },
        { text: 'Train gets in at 10:45. Shall I bring bread?' },
        { sender: OUR_ID, text: 'Yes', status: 'sending' },
      ]),
    ),
  group: store =>
    show(
      store,
      group,
      write(GROUP)([
        { sender: EMIL, text: 'Who has the long ladder?' },
        {
          sender: EMIL,
          text: 'The gutter has a birch growing in it. An actual birch.',
          reacts: react('😮', '🌱'),
        },
        { sender: PRIYA, text: 'I do' },
        { sender: OUR_ID, text: 'Leave it until I have seen it.', status: 'read' },
        { sender: OUR_ID, text: 'Then the ladder. I can fetch it on *Friday*.', status: 'error' },
        {
          sender: MAREN,
          text: `@${OUR_ID} can you take the long ladder? It is at https://harbour.example/tools`,
        },
      ]),
    ),
  notices: store =>
    show(store, group, [
      notice('a', {
        propsForGroupUpdateMessage: { change: { type: 'add', added: [PRIYA] }, ...row },
      }),
      notice('b', {
        propsForGroupUpdateMessage: { change: { type: 'left', left: [EMIL, MAREN] }, ...row },
      }),
      notice('c', {
        propsForGroupUpdateMessage: { change: { type: 'kicked', kicked: [OUR_ID] }, ...row },
      }),
      notice('d', {
        propsForTimerNotification: {
          pubkey: MAREN,
          profileName: 'Maren',
          avatarPath: null,
          name: null,
          title: null,
          isMe: false,
          timespan: '1 Hour',
          disabled: false,
          type: 'fromOther',
          ...row,
        },
      }),
      notice('e', {
        propsForDataExtractionNotification: {
          type: 2,
          referencedAttachmentTimestamp: 0,
          source: MAREN,
          name: 'Maren',
          ...row,
        },
      }),
      notice('f', {
        propsForMessageRequestResponse: {
          isApproved: true,
          conversationId: MAREN,
          source: OUR_ID,
          ...row,
        },
      }),
      notice('g', { propsForCallNotification: { notificationType: 'missed-call', ...row } }),
      notice('h', { propsForCallNotification: { notificationType: 'answered-a-call', ...row } }),
      notice(
        'i',
        { propsForCallNotification: { notificationType: 'started-call', ...row } },
        OUR_ID,
      ),
    ]),
  'special texts': store =>
    show(
      store,
      chat,
      write(MAREN)([
        { text: '🐳🌊' },
        { isDeleted: true },
        { status: 'error' },
        {
          expirationLength: 3_600_000,
          expirationTimestamp: Date.now() + 1_800_000,
          text: 'Gone in an hour',
        },
        {
          sender: OUR_ID,
          expirationLength: 60_000,
          expirationTimestamp: Date.now() + 42_000,
          text: 'Gone in a minute',
        },
        {
          text: 'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft',
        },
        { text: 'שלום, מה שלומך היום?' },
        {
          sender: OUR_ID,
          text: 'Bring:\n- bread\n- *two* lamps\n> the long matches\n```\nnpm start\n```',
        },
      ]),
    ),
  quotes: store =>
    show(
      store,
      chat,
      write(MAREN)([
        { quote: { ...quoteOf(MAREN, ''), attachment: fileOf('image/png', 'whale.png') } },
        { quote: { ...quoteOf(MAREN, ''), attachment: fileOf('video/mp4') } },
        { quote: { ...quoteOf(MAREN, ''), attachment: fileOf('audio/mp3') } },
        {
          quote: { ...quoteOf(MAREN, ''), attachment: fileOf('application/pdf', 'timetable.pdf') },
        },
        { quote: { ...quoteOf(OUR_ID, 'Emil and 2 others'), isSharedContact: true } },
        {
          sender: OUR_ID,
          quote: { ...quoteOf(MAREN, 'Social group invitation'), referencedMessageNotFound: true },
        },
      ]),
    ),
  invitations: store => {
    const { name = '', picture: base64Data } = rooms[1] ?? {};
    const completeUrl = 'http://rooms.test/garden';
    store.dispatch(updateDefaultRooms([{ id: 'garden', name, base64Data, completeUrl }]));
    const invite = (id: string, serverName: string, sender: string, acceptUrl = '') => {
      const direction = sender === OUR_ID ? ('outgoing' as const) : ('incoming' as const);
      const address = { url: 'http://rooms.test', acceptUrl };
      const invitation = { serverName, ...address, direction, ...row };
      return notice(id, { propsForGroupInvitation: invitation }, sender);
    };
    return show(store, group, [
      invite('a', name, MAREN, completeUrl),
      invite('d', name, MAREN),
      invite('b', 'Society for the Protection of Very Long Names', MAREN),
      invite('c', 'Lake', OUR_ID),
    ]);
  },
  'link previews': store => {
    const preview = (title: string, width?: number) => ({
      url: 'https://harbour.example/moss',
      domain: 'harbour.example',
      title,
      image: width
        ? {
            ...{ contentType: 'image/png', url: '/images/mivra/loginPageSeed.png' },
            ...{ width, height: width, size: 0, fileSize: null, isVoiceMessage: false },
            ...{ pending: false, error: false, screenshot: null, thumbnail: null },
          }
        : null,
    });
    const path = 'The moss path: from the north pier to the old lighthouse, and back by boat';
    const text = 'https://harbour.example/moss';
    return show(
      store,
      chat,
      write(MAREN)([
        { sender: MAREN, text: `Bring boots. ${text}`, previews: [preview(path, 200)] },
        { sender: MAREN, text, previews: [preview('Tide tables for the week')] },
        { sender: OUR_ID, text, previews: [preview(path, 199)] },
        { sender: OUR_ID, text, previews: [preview('Tide tables')], reacts: react('🍐') },
      ]),
    );
  },
  'payments and shared contacts': store => {
    const pay = (id: string, amount: string, sender: string, txnId?: string) => {
      const direction = sender === OUR_ID ? ('outgoing' as const) : ('incoming' as const);
      const payment = { amount, txnId, direction, acceptUrl: '' as const, ...row };
      return notice(id, { propsForPayment: payment }, sender);
    };
    const share = (id: string, addresses: string[], names: string[], sender: string) => {
      const direction = sender === OUR_ID ? ('outgoing' as const) : ('incoming' as const);
      const contacts = { address: JSON.stringify(addresses), name: JSON.stringify(names) };
      return notice(id, { propsForSharedContact: { ...contacts, direction, ...row } }, sender);
    };
    return show(store, group, [
      pay('a', '12.5', MAREN, 'f0'),
      pay('b', '0.75', OUR_ID),
      share('c', [PRIYA], ['Priya'], MAREN),
      share('d', [EMIL, PRIYA, MAREN], ['emil', 'Priya', 'Maren'], MAREN),
      share('e', [idOf('e')], [idOf('e')], OUR_ID),
      share('f', [MAREN, EMIL], ['Maren', 'Emil'], OUR_ID),
    ]);
  },
  'selecting messages': store => {
    const view = show(
      store,
      group,
      write(GROUP)([
        { sender: EMIL, text: 'Who has the long ladder?' },
        { sender: OUR_ID, text: 'Not me' },
        { sender: MAREN, text: 'Nor me' },
      ]),
    );
    store.dispatch(toggleSelectedMessageId('m0'));
    store.dispatch(toggleSelectedMessageId('m1'));
    return view;
  },
  'all reactions': store => {
    const reacts = react(...'🐳😂😮🌱🍐🎉🔥🙏👀🎈🍞🌊⛵');
    const timeline = show(store, group, write(GROUP)([{ sender: MAREN, reacts }]));
    return (
      <div style={{ height: 400 }}>
        {timeline}
        <ReactListModal messageId="m0" />
      </div>
    );
  },
  'more info': store => {
    show(store, group, write(GROUP)([{ sender: MAREN, text: 'Who has the long ladder?' }]));
    const maren = {
      ...{ pubkey: MAREN, profileName: 'Maren', name: null, title: null, avatarPath: null },
      isMe: false,
    };
    return (
      <div style={{ height: 620 }}>
        <MessageMoreInfoModal
          {...{ messageId: 'm0', convoId: GROUP, direction: 'incoming', errors: [] }}
          {...{ sentAt: TODAY, receivedAt: TODAY, contacts: [maren] }}
          onClose={() => {}}
        />
      </div>
    );
  },
} satisfies Fixtures;
