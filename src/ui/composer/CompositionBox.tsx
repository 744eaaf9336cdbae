/** The strip below the messages, where the user writes the next one. */
import type { OutgoingMessageParams } from '../../messaging/conversations/outgoing-params';
import type { StagedAttachment } from '../../state/staged-attachments';

/** The message goes to the conversation it was written in, whichever is open by then. */
export type SendMessage = (conversationKey: string, message: OutgoingMessageParams) => void;

interface Props {
  readonly sendMessage: SendMessage;
  /** Those of the open conversation. */
  readonly stagedAttachments: readonly StagedAttachment[];
  /** Stages the files in the conversation that is open at the call. */
  readonly onChoseAttachments: (files: readonly File[]) => void;
}

export function CompositionBox(_props: Props): React.ReactNode {
  return null;
}
