import type { ReactNode } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import { OUR_ID } from '../../../tests/support/stage';
import { conversationAdded } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { AddModeratorsDialog } from './AddModeratorsDialog';
import { BanOrUnBanUserDialog } from './BanOrUnBanUserDialog';
import { RemoveModeratorsDialog } from './RemoveModeratorsDialog';
import { RoomPictureDialog } from './RoomPictureDialog';

const ROOM_ID = 'publicChat:garden@http://rooms.test';
const MODERATOR_ID = `c7${'a'.repeat(64)}`;

function open(store: MivraStore, dialog: ReactNode, name = 'Garden', moderatorCount = 2) {
  const conversations = [
    {
      id: ROOM_ID,
      type: 'group' as const,
      isPublic: true,
      profileName: name,
      groupAdmins: [OUR_ID, MODERATOR_ID].slice(0, moderatorCount),
    },
    { id: OUR_ID, profileName: 'Jonas' },
    { id: MODERATOR_ID, profileName: 'Wilhelmina von und zu Oberwittelsbach am Oberen Steg' },
  ];
  for (const conversation of conversations) {
    const data = makeConversation(conversation);
    store.dispatch(conversationAdded({ id: data.id, data }));
  }
  return <div style={{ height: 500 }}>{dialog}</div>;
}

export default {
  'ban somebody': store =>
    open(store, <BanOrUnBanUserDialog banType="ban" conversationId={ROOM_ID} onClose={() => {}} />),
  'ban the sender of a message': store =>
    open(
      store,
      <BanOrUnBanUserDialog
        banType="ban"
        conversationId={ROOM_ID}
        pubkey={MODERATOR_ID}
        onClose={() => {}}
      />,
      'Society for the Protection of Very Long Names and of All Who Bear Them',
    ),
  unban: store =>
    open(
      store,
      <BanOrUnBanUserDialog banType="unban" conversationId={ROOM_ID} onClose={() => {}} />,
    ),
  'add a moderator': store =>
    open(store, <AddModeratorsDialog conversationId={ROOM_ID} onClose={() => {}} />),
  'remove moderators': store =>
    open(store, <RemoveModeratorsDialog conversationId={ROOM_ID} onClose={() => {}} />),
  'no moderators': store =>
    open(
      store,
      <RemoveModeratorsDialog conversationId={ROOM_ID} onClose={() => {}} />,
      'Garden',
      0,
    ),
  picture: store => open(store, <RoomPictureDialog conversationId={ROOM_ID} onClose={() => {}} />),
} satisfies Fixtures;
