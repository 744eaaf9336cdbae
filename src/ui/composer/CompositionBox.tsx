/** The strip below the messages, where the user writes the next one. */
import { useSelector } from 'react-redux';
import { getSelectedConversation } from '../../state/conversation-list';
import type { StagedAttachment } from '../../state/staged-attachments';
import { BlockedStrip, LeftGroupNotice } from './CannotWrite';
import { ComposingView } from './ComposingView';
import type { SendMessage } from './send-draft';

export interface CompositionProps {
  readonly sendMessage: SendMessage;
  /** Those of the open conversation. */
  readonly stagedAttachments: readonly StagedAttachment[];
  /** Stages the files in the conversation that is open at the call. */
  readonly onChoseAttachments: (files: readonly File[]) => void;
}

export function CompositionBox(props: CompositionProps) {
  const conversation = useSelector(getSelectedConversation);
  if (!conversation) {
    return null;
  }
  if (conversation.isGroup && conversation.left) {
    return <LeftGroupNotice />;
  }
  if (conversation.isBlocked) {
    return <BlockedStrip conversation={conversation} />;
  }
  // Nothing of one conversation may end up in another.
  return <ComposingView key={conversation.id} conversation={conversation} {...props} />;
}
