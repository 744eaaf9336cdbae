/** The menu of a message. It is there only while it is open: a timeline has too many messages for one each. */
import { createPortal } from 'react-dom';
import { useSelector } from 'react-redux';
import { messageOperations } from '../../../messaging/actions/message-operations';
import { isClosedGroupConversation } from '../../../state/conversation-list';
import type { StoreState } from '../../../state/store';
import { getMessageContextMenuProps } from '../../../state/timeline';
import { ContextMenu } from '../../kit/ContextMenu';
import { toMenuEntries } from '../../kit/operation-entries';

interface Props {
  readonly messageId: string;
  readonly contextMenuId: string;
  readonly attachmentIndex: number;
  readonly acceptUrl?: string;
  readonly txnId?: string;
  readonly onClose: () => void;
}

export function MessageContextMenu({ contextMenuId, onClose, ...props }: Props) {
  const message = useSelector((state: StoreState) =>
    getMessageContextMenuProps(state, props.messageId),
  );
  const isInClosedGroup = useSelector(isClosedGroupConversation);
  const entries = message
    ? toMenuEntries(messageOperations, { ...message, ...props, isInClosedGroup })
    : [];
  return createPortal(
    <ContextMenu id={contextMenuId} entries={entries} onClose={onClose} />,
    // The timeline would cut it off.
    document.body,
  );
}
