/** Tells how long messages stay, and sets it. */
import { useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { setDisappearingMessagesByConvoId } from '../../../messaging/actions/conversation-settings';
import { ExpirationTimerOptions } from '../../../messaging/conversations/timer-choices';
import { useExpireTimer } from '../../../state/hooks';
import { getTimerOptions } from '../../../state/timer-options';
import { MivraIcon } from '../../icons';
import { useFocusReturn } from '../../kit/use-focus-return';
import { Box, RowButton } from './sections';

export function DisappearingMessages({ conversationId }: { readonly conversationId: string }) {
  const [isOpen, setIsOpen] = useState(false);
  const expireTimer = useExpireTimer(conversationId);
  return (
    <Box>
      <RowButton type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <MivraIcon iconType="stopwatch" iconSize={22} />
        <span style={{ flex: 1 }}>{i18n('disappearingMessages')}</span>
        <Value>{ExpirationTimerOptions.getName(expireTimer)}</Value>
        <MivraIcon iconType="chevron" iconSize={18} iconRotation={isOpen ? 0 : 270} />
      </RowButton>
      {isOpen && (
        <Durations
          onChoose={seconds => {
            setIsOpen(false);
            setDisappearingMessagesByConvoId(conversationId, seconds);
          }}
        />
      )}
    </Box>
  );
}

function Durations({ onChoose }: { readonly onChoose: (seconds: number) => void }) {
  const { timerOptions } = useSelector(getTimerOptions);
  useFocusReturn();
  return (
    <Grid>
      {timerOptions.map(({ name, value }) => (
        <button key={value} type="button" onClick={() => onChoose(value)}>
          {name}
        </button>
      ))}
    </Grid>
  );
}

const Value = styled.span`
  color: var(--color-text-subtle);
  flex: none;
  font-weight: 400;
`;

const Grid = styled.div`
  display: grid;
  gap: 4px;
  grid-template-columns: repeat(4, 1fr);
  padding: 6px 10px;

  > button {
    background: none;
    border: 0;
    border-radius: 10px;
    color: inherit;
    cursor: pointer;
    font-size: 12px;
    min-height: 38px;
    padding: 0;
    transition: background-color var(--default-duration);

    &:hover {
      background: var(--color-disappear-time-hover);
    }
  }
`;
