/** What "Edit Group" opens: members see the name of a secret group, and the picture of a room. */
import { useIsPublic } from '../../state/hooks';
import { RoomPictureDialog } from './RoomPictureDialog';
import { UpdateGroupNameDialog } from './UpdateGroupNameDialog';

export function EditGroupDialog({ conversationId }: { readonly conversationId: string }) {
  const Dialog = useIsPublic(conversationId) ? RoomPictureDialog : UpdateGroupNameDialog;
  return <Dialog conversationId={conversationId} />;
}
