/** The way out of a group, or what is left to do for one who is out already. */
import { deleteAllMessagesByConvoIdWithConfirmation } from '../../../messaging/actions/delete-messages';
import { deleteGroupByConvoId, showLeaveGroupByConvoId } from '../../../messaging/actions/groups';
import type { ConversationModelProps } from '../../../state/conversation-props';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../../kit/MivraButton';

export function LeaveGroupButton(group: ConversationModelProps) {
  const [text, ask] = getWayOut(group);
  return (
    <MivraButton
      buttonType={MivraButtonType.Medium}
      buttonColor={MivraButtonColor.Danger}
      iconType={group.isPublic ? 'delete' : 'leave'}
      iconSize={20}
      text={text}
      style={{ height: 'auto', minHeight: 50, whiteSpace: 'normal' }}
      onClick={() => ask(group.id)}
    />
  );
}

function getWayOut({ isPublic, isKickedFromGroup, left }: ConversationModelProps) {
  if (isPublic) {
    return [i18n('deleteMessages'), deleteAllMessagesByConvoIdWithConfirmation] as const;
  }
  if (isKickedFromGroup) {
    return [i18n('youGotKickedFromGroup'), deleteGroupByConvoId] as const;
  }
  return left
    ? ([i18n('youLeftTheGroup'), deleteGroupByConvoId] as const)
    : ([i18n('leaveGroup'), showLeaveGroupByConvoId] as const);
}
