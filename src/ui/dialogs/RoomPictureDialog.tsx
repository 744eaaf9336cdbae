/** A moderator gives a room another picture, which all its members see. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { changeRoomPicture } from '../../messaging/actions/moderation';
import { pickFileForAvatar } from '../../messaging/attachments/avatars';
import { useConversationUsername } from '../../state/hooks';
import type { Closable, OfConversation } from '../../state/modals';
import { FormDialog } from './FormDialog';
import { ProfilePicture } from './ProfilePicture';

export function RoomPictureDialog({ conversationId, onClose }: OfConversation & Closable) {
  const name = useConversationUsername(conversationId) ?? '';
  const [picture, setPicture] = useState<string>();

  async function pick() {
    const picked = await pickFileForAvatar();
    if (picked) {
      setPicture(picked);
    }
  }

  function save(): boolean {
    if (picture) {
      changeRoomPicture(conversationId, name, picture);
    }
    return true;
  }

  return (
    <FormDialog title={i18n('updateGroupDialogTitle', name)} onAnswer={save} onClose={onClose}>
      <Centre>
        <ProfilePicture conversationId={conversationId} newPicture={picture} onPick={pick} />
        <span dir="auto">{name}</span>
      </Centre>
    </FormDialog>
  );
}

const Centre = styled.div`
  align-items: center;
  display: flex;
  flex-direction: column;
  gap: 16px;
  /* Room for the ring around the button. */
  padding: 6px 24px;
`;
