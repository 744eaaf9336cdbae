/** What stands in the composer's place where no message can be sent. */
import { styled } from 'styled-components';
import { unblockConvoById } from '../../messaging/actions/blocking';
import { conversationOperations } from '../../messaging/actions/conversation-operations';
import type { ConversationModelProps } from '../../state/conversation-props';
import { MivraButton, MivraButtonColor } from '../kit/MivraButton';

export const LeftGroupNotice = () => (
  <Strip>
    <bdi>You can’t send message to this group because you’re not a member of this group!</bdi>
  </Strip>
);

export const BlockedStrip = ({
  conversation,
}: {
  readonly conversation: ConversationModelProps;
}) => (
  <Strip>
    <MivraButton
      text={i18n('deleteContact')}
      buttonColor={MivraButtonColor.Danger}
      onClick={() => conversationOperations.deleteContact.run?.(conversation)}
    />
    <MivraButton text="Unblock contact" onClick={() => unblockConvoById(conversation.id)} />
  </Strip>
);

const Strip = styled.div`
  align-items: center;
  color: var(--color-text-subtle);
  display: flex;
  flex: none;
  flex-wrap: wrap;
  gap: 10px 20px;
  justify-content: center;
  min-height: 90px;
  padding: 10px 16px;
  text-align: center;

  /* As wide as each other, also where one stands below the other. */
  > button.default {
    max-width: 100%;
    min-width: min(220px, 100%);
    white-space: normal;
  }
`;
