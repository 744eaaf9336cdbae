/** Gives a contact a name that only we see. Without one they have their own again. */
import { useState } from 'react';
import { setNickNameByConvoId } from '../../messaging/actions/conversation-settings';
import type { Closable, OfConversation } from '../../state/modals';
import { FormDialog } from './FormDialog';
import { NameField } from './NameField';

export function MivraNicknameDialog({ conversationId, onClose }: OfConversation & Closable) {
  const [nickname, setNickname] = useState('');
  return (
    <FormDialog
      title={i18n('changeNickname')}
      onAnswer={() => {
        setNickNameByConvoId(conversationId, nickname);
        return true;
      }}
      onClose={onClose}
    >
      <NameField name={nickname} placeholder={i18n('nicknamePlaceholder')} onChange={setNickname} />
    </FormDialog>
  );
}
