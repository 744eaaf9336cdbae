import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { makeConversation } from '../../../tests/support/props';
import { render } from '../../../tests/support/render';
import { createTestStore, OUR_ID } from '../../../tests/support/stage';
import type { ConversationModelProps } from '../../state/conversation-props';
import { conversationAdded, openConversationExternal } from '../../state/conversations';
import { SectionType, showLeftPaneSection } from '../../state/section';
import { showContextMenu } from '../kit/ContextMenu';
import { ConversationHeaderMenu, WithConversationMenus } from './ConversationMenus';

const group = { type: 'group', name: 'Quay' } as const;
const room = { ...group, isPublic: true } as const;

const kinds = {
  friend: {},
  stranger: { isApproved: false },
  blocked: { isBlocked: true, hasNickname: true },
  us: { id: OUR_ID, isMe: true },
  member: group,
  former: { ...group, left: true },
  roomAdmin: { ...room, weAreAdmin: true },
} satisfies Record<string, Partial<ConversationModelProps>>;

/** A conversation of the kind, with its row and its header menu. */
function open(kind: keyof typeof kinds) {
  const data = makeConversation({ id: 'a', ...kinds[kind] });
  const store = createTestStore();
  store.dispatch(conversationAdded({ id: data.id, data }));
  store.dispatch(
    openConversationExternal({
      ...{ conversationKey: data.id, firstUnreadIdOnOpen: undefined, initialMessages: [] },
      mostRecentMessageIdOnOpen: null,
    }),
  );
  render(
    <>
      <WithConversationMenus>
        <p data-conversation-id={data.id}>row</p>
      </WithConversationMenus>
      <button type="button" onClick={event => showContextMenu('header', event)}>
        header
      </button>
      <ConversationHeaderMenu triggerId="header" />
    </>,
    store,
  );
  return store;
}

/** With the choices that stand in their submenus. */
const getEntries = () =>
  [...document.querySelectorAll('.contexify_item')]
    .map(item => item.querySelector('span')?.textContent)
    .join(', ');

test.each([
  [
    'friend',
    'Notifications, All, Disabled, Pin Conversation, Block, Copy Mivra ID, Mark as read, Change Nickname, Delete Messages, Delete Contact',
  ],
  ['stranger', 'Accept, Decline, Copy Mivra ID'],
  [
    'blocked',
    'Pin Conversation, Unblock, Copy Mivra ID, Mark as read, Change Nickname, Clear Nickname, Delete Messages, Delete Contact',
  ],
  ['us', 'Pin Conversation, Copy Mivra ID, Delete Messages, Delete Contact'],
  [
    'member',
    'Notifications, All, Disabled, Mentions Only, Pin Conversation, Mark as read, Delete Messages, Leave Group',
  ],
  ['former', 'Pin Conversation, Mark as read, Delete Messages, Delete Group'],
  [
    'roomAdmin',
    "Notifications, All, Disabled, Mentions Only, Pin Conversation, Copy Group's URL, Mark as read, Delete Messages, Ban User, Unban User, Invite Contacts, Leave Group",
  ],
] as const)('the row of a %s offers: %s', (kind, labels) => {
  open(kind);
  fireEvent.contextMenu(screen.getByText('row'));
  expect(getEntries()).toBe(labels);
});

test('the header offers more, and nothing to pin while no chats show', () => {
  const store = open('roomAdmin');
  store.dispatch(showLeftPaneSection(SectionType.NewChat));
  fireEvent.click(screen.getByText('header'));
  expect(getEntries()).toBe(
    "Notifications, All, Disabled, Mentions Only, Copy Group's URL, Mark as read, Delete Messages, " +
      'Add Moderators, Remove Moderators, Ban User, Unban User, Edit Group, Invite Contacts, Leave Group',
  );
});
