/** Whether a message is on its way, sent, read or failed: a picture beside the bubble. */
import { memo, type ReactNode } from 'react';
import { styled } from 'styled-components';
import { send } from '../../../shell/page/connection';
import type { MessagePropStatus } from '../../../state/message-props';
import { MivraIcon, MivraIconButton } from '../../icons';
import { tooltip } from '../../kit/TooltipHost';

interface Props {
  readonly status: MessagePropStatus;
}

export const MessageStatus = memo(function MessageStatus({ status }: Props) {
  return <Place>{pictures[status]()}</Place>;
});

const pictures: Readonly<Record<MessagePropStatus, () => ReactNode>> = {
  sending: () => (
    <img
      src="images/mivra/messageLoading.gif"
      width={18}
      height={18}
      alt={i18n('messageSending')}
    />
  ),
  sent: () => (
    <span role="img" aria-label={i18n('messageSent')}>
      <MivraIcon iconType="circleCheck" />
    </span>
  ),
  read: () => (
    <span role="img" aria-label={i18n('messageRead')}>
      <MivraIcon iconType="doubleCheckCircleFilled" />
    </span>
  ),
  error: () => (
    <span {...tooltip(i18n('sendFailed'))}>
      <MivraIconButton
        iconType="error"
        iconColor="var(--color-destructive)"
        aria-label={i18n('sendFailed')}
        onClick={() => send('openDebugLog')}
      />
    </span>
  ),
};

const Place = styled.span`
  color: var(--green-color);
  flex: none;
  line-height: 0;
`;
