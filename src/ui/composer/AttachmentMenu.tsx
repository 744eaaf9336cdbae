/** What can be added to a message. */
import { MediaFileIcon } from '../icons/pictures/MediaFileIcon';
import { ContextMenu, showContextMenu } from '../kit/ContextMenu';
import { AddStagedAttachmentButton } from './CompositionButtons';

const ID = 'attachment-menu';
const GAP = 4;

export const AttachmentMenu = ({ onChooseFiles }: { readonly onChooseFiles: () => void }) => (
  <>
    <AddStagedAttachmentButton
      onClick={event => {
        const { left: x, top } = event.currentTarget.getBoundingClientRect();
        showContextMenu(ID, event, { x, y: top - GAP });
      }}
    />
    <ContextMenu
      id={ID}
      isAbove
      entries={[{ label: 'Media Files', icon: <MediaFileIcon />, onClick: onChooseFiles }]}
    />
  </>
);
