/** Stands above the first message of a day. */
import { differenceInCalendarDays, format } from 'date-fns';
import { styled } from 'styled-components';
import { formatWeekday } from '../../core/time-text';

interface Props {
  readonly timestamp: number;
  readonly messageId: string;
}

export function MessageDateBreak({ timestamp }: Props) {
  return (
    <Place>
      <Pill>{nameDay(timestamp)}</Pill>
    </Place>
  );
}

function nameDay(timestamp: number): string {
  const daysAhead = differenceInCalendarDays(timestamp, Date.now());
  switch (daysAhead) {
    case -1:
      return 'Yesterday';
    case 0:
      return 'Today';
    case 1:
      return 'Tomorrow';
    default:
  }
  if (Math.abs(daysAhead) > 6) {
    return format(timestamp, 'dd/MM/yyyy');
  }
  return daysAhead < 0 ? `Last ${formatWeekday(timestamp)}` : formatWeekday(timestamp);
}

const Place = styled.div`
  display: flex;
  flex: none;
  justify-content: center;
  margin: 14px 0 12px;
`;

const Pill = styled.span`
  background: var(--message-bubbles-received-background-color);
  border-radius: 12px;
  color: var(--color-pill-divider-text);
  font-size: 12px;
  font-weight: 500;
  padding: 3px 12px;
  user-select: none;
`;
