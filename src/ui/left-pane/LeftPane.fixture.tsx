import type { ReactNode } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import { OUR_ID } from '../../../tests/support/stage';
import type { CallNotificationType } from '../../data/message-record';
import { type CallHistoryEntry, updateCallhistory } from '../../state/call-history';
import type { ConversationModelProps } from '../../state/conversation-props';
import { conversationAdded, openConversationExternal } from '../../state/conversations';
import { updateIsOnline, updateOnionPaths } from '../../state/network-status';
import { searchFinished, updateSearchTerm } from '../../state/search';
import { SectionType, setOverlayMode, showLeftPaneSection } from '../../state/section';
import type { MivraStore } from '../../state/store';
import { CirclularIcon } from './CirclularIcon';
import { LeftPane } from './LeftPane';
import { ContactListItem, LeftPaneContactSection } from './LeftPaneContactSection';
import { Panel } from './Panel';
import { OverlayHeader } from './SectionHeader';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

const idOf = (digit: string) => `c7${digit.repeat(64)}`;

const friends: readonly (Partial<ConversationModelProps> & { id: string; age: number })[] = [
  {
    id: OUR_ID,
    isMe: true,
    isPinned: true,
    profileName: 'Me',
    age: 48 * HOUR,
    lastMessage: { text: 'Boat shed key: under the blue pot' },
  },
  {
    id: idOf('1'),
    profileName: 'Maren',
    age: 2 * MINUTE,
    avatarPath: '/images/mivra/loginPageSeed.png',
    lastMessage: { text: 'Train gets in at 10:45. Shall I bring bread?' },
  },
  {
    id: idOf('2'),
    type: 'group',
    name: 'Lake House',
    age: 14 * MINUTE,
    unreadCount: 3,
    mentionedUs: true,
    lastMessage: { text: `@${OUR_ID} can you take the long ladder?` },
  },
  {
    id: idOf('3'),
    profileName: 'Emil',
    age: 26 * MINUTE,
    isTyping: true,
    lastMessage: { text: 'Hm' },
  },
  {
    id: idOf('4'),
    profileName: 'Priya',
    age: HOUR,
    unreadCount: 12,
    isVynHolder: true,
    lastMessage: { text: 'The pears are **ready**. All of them.\nAt once.' },
  },
  {
    id: idOf('5'),
    profileName: 'Harbour Market',
    age: 3 * HOUR,
    currentNotificationSetting: 'disabled',
    lastMessage: { text: 'Stalls 12 to 20 move to the north pier' },
  },
  {
    id: idOf('6'),
    profileName: 'Wilhelmina Elisabeth Charlotte von und zu Oberwittelsbach',
    age: 24 * HOUR,
    unreadCount: 234,
    mentionedUs: true,
    currentNotificationSetting: 'mentions_only',
    isPinned: true,
    lastMessage: { text: '<img src=x> https://example.org/an/address/without/any/blank/in/it' },
  },
  { id: idOf('7'), age: 25 * HOUR },
  { id: idOf('8'), profileName: 'محمد', age: 26 * HOUR, unreadCount: 1 },
];

function fill(store: MivraStore, others: typeof friends = friends): void {
  for (const { age, ...props } of others) {
    const data = makeConversation({ activeAt: Date.now() - age, ...props });
    store.dispatch(conversationAdded({ id: props.id, data }));
  }
  for (const digit of ['a', 'b']) {
    const data = makeConversation({ id: idOf(digit), isApproved: false, unreadCount: 1 });
    store.dispatch(conversationAdded({ id: data.id, data }));
  }
  store.dispatch(updateIsOnline(true));
  store.dispatch(updateOnionPaths(Array(2).fill([{ ip: '1' }, { ip: '2' }, { ip: '3' }])));
}

const pastCall = (
  callNotificationType: CallNotificationType,
  contact: string,
  received_at: number,
  count = 1,
): CallHistoryEntry => ({
  callNotificationType,
  conversationId: idOf(contact),
  direction: 'incoming',
  received_at,
  call_details: Array.from({ length: count }, (_, index) => ({
    callType: callNotificationType,
    timeStamp: received_at,
    messageId: `${contact}-${index}`,
  })),
});

const inWindow = (content: ReactNode) => (
  <div style={{ background: 'var(--color-inbox-background)', display: 'flex', height: 700 }}>
    {content}
  </div>
);

export default {
  'many conversations, one open': store => {
    fill(store);
    store.dispatch(
      openConversationExternal({
        conversationKey: idOf('1'),
        firstUnreadIdOnOpen: undefined,
        mostRecentMessageIdOnOpen: null,
        initialMessages: [],
      }),
    );
    return inWindow(<LeftPane />);
  },
  contacts: store => {
    fill(store);
    store.dispatch(showLeftPaneSection(SectionType.Contact));
    return inWindow(
      <>
        <LeftPaneContactSection />
        <Panel>
          <OverlayHeader title="New Chat" subtitle="Enter an id" />
          <ContactListItem pubkey={idOf('1')} onClick={() => {}} />
          <ContactListItem pubkey={OUR_ID} />
          <CirclularIcon />
        </Panel>
      </>,
    );
  },
  'what a search found': store => {
    fill(store);
    const query = 'ma';
    store.dispatch(updateSearchTerm(query));
    const hit = { type: 'incoming', direction: 'incoming', sent_at: 1_700_000_000_000 } as const;
    store.dispatch(
      searchFinished({
        query,
        contactsAndGroups: [idOf('1'), idOf('5')],
        messages: [
          {
            ...hit,
            id: '1',
            conversationId: idOf('2'),
            source: idOf('3'),
            snippet: '...there are too <<left>>many<<right>> pears in this **house**...',
          },
          {
            ...hit,
            id: '2',
            conversationId: OUR_ID,
            source: OUR_ID,
            snippet: '<<left>>Mail<<right>> the form',
          },
        ],
      }),
    );
    return inWindow(<LeftPane />);
  },
  'a search that found nothing': store => {
    fill(store);
    store.dispatch(updateSearchTerm('nowhere to be found at all'));
    return inWindow(<LeftPane />);
  },
  'message requests': store => {
    fill(store);
    store.dispatch(setOverlayMode('message-requests'));
    return inWindow(<LeftPane />);
  },
  'calls of the past': store => {
    fill(store);
    store.dispatch(
      updateCallhistory([
        pastCall('started-call', '1', Date.now()),
        pastCall('missed-call', '4', Date.now() - 5 * MINUTE, 3),
        pastCall('answered-a-call', '3', new Date().setMonth(0, 3), 2),
        pastCall('answered-a-call', '6', new Date(2023, 10, 3).getTime(), 12),
        pastCall('missed-call', '7', new Date(2023, 10, 2).getTime()),
      ]),
    );
    store.dispatch(showLeftPaneSection(SectionType.CallHistory));
    return inWindow(<LeftPane />);
  },
  'no call yet': store => {
    store.dispatch(showLeftPaneSection(SectionType.CallHistory));
    return inWindow(<LeftPane />);
  },
  'a new chat': store => {
    fill(store);
    store.dispatch(showLeftPaneSection(SectionType.NewChat));
    return inWindow(<LeftPane />);
  },
  'a thousand conversations': store => {
    fill(
      store,
      Array.from({ length: 1000 }, (_, index) => ({
        id: `c7${String(index).padStart(64, '0')}`,
        profileName: `Friend ${index}`,
        age: index * MINUTE,
        lastMessage: { text: `Message ${index}` },
      })),
    );
    return inWindow(<LeftPane />);
  },
  'nobody yet, connecting': () => inWindow(<LeftPane />),
} satisfies Fixtures;
