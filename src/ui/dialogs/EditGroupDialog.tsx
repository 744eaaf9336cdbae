/** What "Edit Group" opens: members see the name of a secret group, and the picture of a room. */
import { useIsPublic } from '../../state/hooks';
import type { Closable, OfConversation } from '../../state/modals';
import { RoomPictureDialog } from './RoomPictureDialog';
import { UpdateGroupNameDialog } from './UpdateGroupNameDialog';

export function EditGroupDialog(props: OfConversation & Closable) {
  const Dialog = useIsPublic(props.conversationId) ? RoomPictureDialog : UpdateGroupNameDialog;
  return <Dialog {...props} />;
}
