/** The strip below the messages, where the user writes the next one. */
import { useEffect, useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getConversationController } from '../../messaging/conversations/controller';
import type { OutgoingMessageParams } from '../../messaging/conversations/outgoing-params';
import { getIsTypingEnabled } from '../../state/conversation-list';
import { getSelectedConversationKey } from '../../state/conversations';
import type { StagedAttachment } from '../../state/staged-attachments';
import { SendMessageButton } from './CompositionButtons';
import { getDraftForConversation, updateDraftForConversation } from './drafts';

/** The message goes to the conversation it was written in, whichever is open by then. */
export type SendMessage = (conversationKey: string, message: OutgoingMessageParams) => void;

interface Props {
  readonly sendMessage: SendMessage;
  /** Those of the open conversation. */
  readonly stagedAttachments: readonly StagedAttachment[];
  /** Stages the files in the conversation that is open at the call. */
  readonly onChoseAttachments: (files: readonly File[]) => void;
}

export function CompositionBox({ sendMessage }: Props) {
  const conversationKey = useSelector(getSelectedConversationKey);
  const isTypingEnabled = useSelector(getIsTypingEnabled);
  if (!conversationKey || !isTypingEnabled) {
    return null;
  }
  return (
    <TextField key={conversationKey} conversationKey={conversationKey} sendMessage={sendMessage} />
  );
}

function TextField({
  conversationKey,
  sendMessage,
}: Pick<Props, 'sendMessage'> & { readonly conversationKey: string }) {
  const [draft, setDraft] = useState(() => getDraftForConversation(conversationKey));
  useEffect(() => updateDraftForConversation({ conversationKey, draft }), [conversationKey, draft]);

  function send() {
    const body = draft.trim();
    if (body) {
      sendMessage(conversationKey, { body });
      setDraft('');
    }
  }
  return (
    <Strip>
      <textarea
        rows={1}
        placeholder={i18n('sendMessage')}
        value={draft}
        onChange={({ target }) => {
          setDraft(target.value);
          getConversationController().get(conversationKey)?.throttledBumpTyping();
        }}
        onKeyDown={event => {
          if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) {
            event.preventDefault();
            send();
          }
        }}
      />
      {draft.trim() && <SendMessageButton onClick={send} />}
    </Strip>
  );
}

const Strip = styled.div`
  align-items: flex-end;
  display: flex;
  flex: none;
  gap: 10px;
  padding: 6px 16px 16px;

  > textarea {
    background: var(--color-composeMsgInput);
    border: 0;
    border-radius: 16px;
    caret-color: var(--color-caret);
    color: var(--color-text);
    field-sizing: content;
    flex: 1;
    font: inherit;
    max-height: 140px;
    min-height: 60px;
    outline: 0;
    padding: 20px;
    resize: none;
  }
`;
