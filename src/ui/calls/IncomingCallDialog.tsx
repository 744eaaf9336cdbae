/** Asks whether to take a call, whatever the window shows. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { CallManager } from '../../messaging/calls/call-manager';
import { getHasIncomingCallFrom } from '../../state/calls';
import { useConversationUsername, useConversationVynHolder } from '../../state/hooks';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { Box, Layer } from '../kit/MivraWrapperModal';
import { leaveSlowly } from '../kit/motion';
import { useDialog } from '../kit/use-dialog';
import { ComingDots } from './CallStatusLabels';
import { RoundCallButton } from './RoundCallButton';

export function IncomingCallDialog() {
  const caller = useSelector(getHasIncomingCallFrom);
  return caller && <IncomingCall key={caller} caller={caller} />;
}

function IncomingCall({ caller }: { readonly caller: string }) {
  const dialog = useDialog();
  const name = useConversationUsername(caller);
  const isVynHolder = useConversationVynHolder(caller);

  return (
    <Layer ref={leaveSlowly}>
      <Ringing {...dialog} aria-label={i18n('incomingCallFrom', [name ?? ''])}>
        <Avatar size={AvatarSize.XXL} pubkey={caller} isVynHolder={isVynHolder} />
        <h2 dir="auto">{name}</h2>
        <p>
          <ComingDots text="Incoming..." />
        </p>
        <Buttons>
          <RoundCallButton
            iconType="hangup"
            aria-label={i18n('decline')}
            onClick={() => CallManager.USER_rejectIncomingCallRequest(caller)}
          />
          <RoundCallButton
            iconType="hangIn"
            aria-label={i18n('accept')}
            onClick={() => CallManager.USER_acceptIncomingCallRequest(caller)}
          />
        </Buttons>
      </Ringing>
    </Layer>
  );
}

const Ringing = styled(Box)`
  align-items: center;
  padding: 40px 32px 32px;
  text-align: center;
  width: 400px;

  h2 {
    font-size: var(--font-size-h2);
    margin: 24px 0 6px;
    max-width: 100%;
    overflow-wrap: anywhere;
  }
  p {
    color: var(--color-text-subtle);
    font-size: 15px;
    margin: 0;
  }
`;

const Buttons = styled.div`
  display: flex;
  gap: 56px;
  margin-top: 32px;
`;
