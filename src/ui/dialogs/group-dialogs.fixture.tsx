import type { ReactNode } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import { OUR_ID } from '../../../tests/support/stage';
import type { ConversationModelProps } from '../../state/conversation-props';
import { conversationAdded } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { AdminLeaveClosedGroupDialog } from './AdminLeaveClosedGroupDialog';
import { InviteContactsDialog } from './InviteContactsDialog';
import { UpdateGroupMembersDialog } from './UpdateGroupMembersDialog';
import { UpdateGroupNameDialog } from './UpdateGroupNameDialog';

const GROUP_ID = `c7${'9'.repeat(64)}`;
const contactId = (number: number) => `c7${String(number).padStart(64, 'a')}`;
const NAMES = ['Maren', 'Emil', 'Priya', 'Oskar', 'Wilhelmina von und zu Oberwittelsbach'];

function meet(store: MivraStore, props: Partial<ConversationModelProps>, contactCount = 20): void {
  const members = [OUR_ID, contactId(0), contactId(1)];
  const group = { id: GROUP_ID, type: 'group' as const, name: 'Lake House', members };
  const contacts = Array.from({ length: contactCount }, (_, number) => ({
    id: contactId(number),
    profileName: NAMES[number] ?? `Contact ${number}`,
  }));
  const us = { id: OUR_ID, isMe: true, profileName: 'Jonas' };
  for (const conversation of [{ ...group, ...props }, us, ...contacts]) {
    const data = makeConversation(conversation);
    store.dispatch(conversationAdded({ id: data.id, data }));
  }
}

const show = (dialog: ReactNode) => <div style={{ height: 640 }}>{dialog}</div>;

export default {
  'leave our own group': store => {
    meet(store, {});
    return show(<AdminLeaveClosedGroupDialog conversationId={GROUP_ID} onClose={() => {}} />);
  },
  rename: store => {
    meet(store, {});
    return show(<UpdateGroupNameDialog conversationId={GROUP_ID} onClose={() => {}} />);
  },
  'members of our own group, one of whom left': store => {
    meet(store, { groupAdmins: [OUR_ID], weAreAdmin: true, zombies: [contactId(4)] });
    return show(<UpdateGroupMembersDialog conversationId={GROUP_ID} onClose={() => {}} />);
  },
  'a hundred members': store => {
    const members = Array.from({ length: 100 }, (_, number) => contactId(number));
    meet(store, { members, groupAdmins: [contactId(4)], weAreAdmin: true }, 100);
    return show(<UpdateGroupMembersDialog conversationId={GROUP_ID} onClose={() => {}} />);
  },
  "members of another's group": store => {
    meet(store, { groupAdmins: [contactId(0)] });
    return show(<UpdateGroupMembersDialog conversationId={GROUP_ID} onClose={() => {}} />);
  },
  'invite some of many': store => {
    meet(store, {});
    return show(<InviteContactsDialog conversationId={GROUP_ID} onClose={() => {}} />);
  },
  'nobody to invite': store => {
    meet(store, {}, 0);
    return show(<InviteContactsDialog conversationId={GROUP_ID} onClose={() => {}} />);
  },
} satisfies Fixtures;
