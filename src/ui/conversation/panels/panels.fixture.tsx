/*
 * Fills a store for one state of a conversation's side panel and returns the panel's markup, so
 * that a gallery can show it without a database. `show` takes the conversation's properties and
 * the action that opens a panel, and gives back a function that waits for a store. That function
 * adds the people and the conversation, opens the conversation, opens the panel, and then renders
 * `ProfileInfo`. The states in the default export differ in nothing but these two arguments.
 */
import type { UnknownAction } from '@reduxjs/toolkit';
import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../../tests/support/props';
import { OUR_ID } from '../../../../tests/support/stage';
import { channels } from '../../../data/channel';
import type { ConversationModelProps } from '../../../state/conversation-props';
import {
  conversationAdded,
  openConversationExternal,
  openRightPanel,
  openShareContact,
  updateViewContactPanel,
} from '../../../state/conversations';
import { ProfileInfo } from './ProfileInfo';

// There is no database here, and the gallery has states of its own.
const findNothing = async () => [];
// This changes the shared object itself while the module loads, so whoever reads `channels`
// afterwards gets empty lists.
Object.assign(channels, {
  getMessagesWithVisualMediaAttachments: findNothing,
  getMessagesWithFileAttachments: findNothing,
});

const ID = `c7${'9'.repeat(64)}`;
/**
 * Pads to 64 places: 4 becomes 63 times `a` and then `4`, 12 becomes 62 times `a` and then `12`.
 * With the prefix both have 66 characters, like `ID`, and none equals it.
 */
const contactId = (number: number) => `c7${String(number).padStart(64, 'a')}`;
const NAMES = ['Maren', 'Emil', 'Priya', 'Oskar', 'Wilhelmina von und zu Oberwittelsbach'];

const show =
  (
    props: Partial<ConversationModelProps>,
    open: UnknownAction = openRightPanel(),
  ): Fixtures[string] =>
  store => {
    // Numbers 0 to 4 take a name from `NAMES`; from 5 on the fallback gives `Contact 5` up to
    // `Contact 19`.
    const contacts = Array.from({ length: 20 }, (_, number) => ({
      id: contactId(number),
      profileName: NAMES[number] ?? `Contact ${number}`,
      ...{ activeAt: 1, isApproved: true, didApproveMe: true },
    }));
    const us = { id: OUR_ID, isMe: true, profileName: 'Jonas' };
    for (const conversation of [{ id: ID, ...props }, us, ...contacts]) {
      const data = makeConversation(conversation);
      store.dispatch(conversationAdded({ id: data.id, data }));
    }
    store.dispatch(
      openConversationExternal({
        conversationKey: ID,
        firstUnreadIdOnOpen: undefined,
        mostRecentMessageIdOnOpen: null,
        initialMessages: [],
      }),
    );
    store.dispatch(open);
    // `SidePanel` sizes itself by its container. At 320 pixels it is below the limit of 1100, so
    // it is positioned absolutely and needs this relative frame to fill.
    return (
      <div
        style={{
          background: 'var(--color-inbox-background)',
          containerType: 'inline-size',
          height: 700,
          position: 'relative',
          width: 320,
        }}
      >
        <ProfileInfo sendMessage={() => {}} />
      </div>
    );
  };

/**
 * Contact 4 bears the longest of the names, so the list of members also shows how such a name
 * fits.
 */
const group = {
  type: 'group',
  name: 'Lake House',
  members: [contactId(4), OUR_ID, contactId(0), contactId(1), contactId(2)],
} as const satisfies Partial<ConversationModelProps>;

const room = {
  type: 'group',
  isPublic: true,
  name: 'Harbour Market',
  subscriberCount: 412,
} as const;

export default {
  'our own secret group': show({ ...group, groupAdmins: [OUR_ID], weAreAdmin: true }),
  'a group with a long name': show({
    ...group,
    name: 'Neighbours of the upper lake and friends of the oberwittelsbacher ladder',
    groupAdmins: [contactId(0)],
  }),
  'a group that we left': show({ ...group, left: true }),
  'a room that we moderate': show({ ...room, weAreAdmin: true }),
  'a contact with a nickname': show({ profileName: 'maren', name: 'Maren from the boat shed' }),
  'contacts to share': show({}, openShareContact()),
  'contacts of a message': show(
    {},
    updateViewContactPanel({
      isIncoming: true,
      names: ['Emil', 'Oskar', contactId(7)],
      addresses: [contactId(1), 'no account', contactId(7)],
    }),
  ),
} satisfies Fixtures;
