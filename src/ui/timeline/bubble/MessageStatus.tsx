/** Whether a message is on its way, sent, read or failed: a picture beside the bubble. */
import { styled } from 'styled-components';
import { send } from '../../../shell/page/connection';
import type { MessagePropStatus } from '../../../state/message-props';
import { MivraIcon, MivraIconButton } from '../../icons';
import { tooltip } from '../../kit/TooltipHost';

interface Props {
  readonly status: MessagePropStatus | undefined;
  /** It stands on both sides of a bubble, and shows itself on one. */
  readonly isCorrectSide: boolean;
}

export const MessageStatus = ({ status, isCorrectSide }: Props) =>
  isCorrectSide && status && <OutgoingMessageStatus status={status} />;

export function OutgoingMessageStatus({ status }: { readonly status: MessagePropStatus }) {
  switch (status) {
    case 'sending':
      return (
        <Place>
          <img
            src="images/mivra/messageLoading.gif"
            width={18}
            height={18}
            alt={i18n('messageSending')}
          />
        </Place>
      );
    case 'sent':
      return (
        <Place role="img" aria-label={i18n('messageSent')}>
          <MivraIcon iconType="circleCheck" />
        </Place>
      );
    case 'read':
      return (
        <Place role="img" aria-label={i18n('messageRead')}>
          <MivraIcon iconType="doubleCheckCircleFilled" />
        </Place>
      );
    case 'error':
      return (
        <Place {...tooltip(i18n('sendFailed'))}>
          <MivraIconButton
            iconType="error"
            iconColor="var(--color-destructive)"
            aria-label={i18n('sendFailed')}
            onClick={() => send('openDebugLog')}
          />
        </Place>
      );
  }
}

const Place = styled.span`
  color: var(--green-color);
  flex: none;
  line-height: 0;
`;
