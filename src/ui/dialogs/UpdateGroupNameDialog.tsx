/** Gives a secret group another name. */
import { useState } from 'react';
import { cleanVisibleName } from '../../core/received-text';
import { renameSecretGroup } from '../../messaging/actions/secret-groups';
import { useConversationPropsById } from '../../state/hooks';
import type { Closable, OfConversation } from '../../state/modals';
import { ToastUtils } from '../../state/toasts';
import { FormDialog } from './FormDialog';
import { NameField } from './NameField';

export function UpdateGroupNameDialog({ conversationId, onClose }: OfConversation & Closable) {
  const oldName = useConversationPropsById(conversationId)?.name ?? i18n('unknown');
  const [name, setName] = useState(oldName);

  function save(): boolean {
    const newName = cleanVisibleName(name).trim();
    if (!newName) {
      ToastUtils.pushToastError('emptyGroupName', i18n('emptyGroupNameError'));
      return false;
    }
    renameSecretGroup(conversationId, newName);
    return true;
  }

  return (
    <FormDialog title={i18n('updateGroupDialogTitle', oldName)} onAnswer={save} onClose={onClose}>
      <NameField name={name} placeholder={i18n('groupNamePlaceholder')} onChange={setName} />
    </FormDialog>
  );
}
