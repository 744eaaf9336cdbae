import type { ReactNode } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import type { ConversationModelProps } from '../../state/conversation-props';
import { conversationAdded, openConversationExternal } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { AddNewContactInEmptyConvo } from './AddNewContactInEmptyConvo';
import { ConversationHeaderWithDetails } from './header/ConversationHeader';
import { SelectionBar } from './header/SelectionOverlay';
import { MessageView } from './MessageView';

const MINUTE = 60_000;
const id = `c7${'1'.repeat(64)}`;

function open(store: MivraStore, props: Partial<ConversationModelProps>): void {
  const data = makeConversation({ id, activeAt: Date.now() - 2 * MINUTE, ...props });
  store.dispatch(conversationAdded({ id, data }));
  store.dispatch(
    openConversationExternal({
      conversationKey: id,
      firstUnreadIdOnOpen: undefined,
      mostRecentMessageIdOnOpen: null,
      initialMessages: [],
    }),
  );
}

const onGround = (content: ReactNode, height?: number) => (
  <div
    style={{
      background: 'var(--color-inbox-background)',
      display: 'flex',
      flexDirection: 'column',
      height,
      width: 585,
    }}
  >
    {content}
  </div>
);

const header = (props: Partial<ConversationModelProps>) => (store: MivraStore) => {
  open(store, props);
  return onGround(<ConversationHeaderWithDetails />);
};

export default {
  'header of a contact': header({
    profileName: 'Maren',
    expireTimer: 604_800,
    avatarPath: '/images/mivra/loginPageSeed.png',
  }),
  'header of one who is typing': header({ profileName: 'Emil', isTyping: true, isVynHolder: true }),
  'header of a long name': header({
    profileName: 'Wilhelmina Elisabeth Charlotte von und zu Oberwittelsbach und Umgebung',
    expireTimer: 30,
  }),
  'header without a name': header({ didApproveMe: false }),
  'header of a group': header({ type: 'group', name: 'Lake House', members: ['a', 'b', 'c'] }),
  'header of a room nobody counted yet': header({ type: 'group', isPublic: true, name: 'Harbour' }),
  'header of our notes': header({ isMe: true, profileName: 'Me' }),
  'messages are selected': () =>
    onGround(
      <SelectionBar
        count={12}
        onClose={() => {}}
        onDelete={() => {}}
        onDeleteForEveryone={() => {}}
      />,
    ),
  'nothing is open': () => onGround(<MessageView />, 700),
  'nobody to talk to': () => onGround(<AddNewContactInEmptyConvo />, 700),
} satisfies Fixtures;
