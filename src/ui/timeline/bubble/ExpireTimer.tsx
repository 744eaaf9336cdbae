/** How long a disappearing message stays: the last minute in seconds, before that a clock that runs down. */
import { useEffect, useState } from 'react';
import { styled } from 'styled-components';
import { formatTimeLeft } from '../../../core/time-text';
import { getTimerBucketIcon } from '../../../messaging/conversations/timer-choices';
import type { MivraIconType } from '../../../state/look';
import { MivraIcon } from '../../icons';
import { tooltip } from '../../kit/TooltipHost';

const UPDATE_FREQUENCY_MS = 500;
const SECONDS_SHOWN = 60;

interface Props {
  /** Both in milliseconds. */
  readonly expirationLength: number;
  readonly expirationTimestamp: number;
  /** Of our own messages: the countdown stands in its place. */
  readonly status?: 'sent' | 'read';
}

export function ExpireTimer({ expirationLength, expirationTimestamp, status }: Props) {
  const getSecondsLeft = () => Math.max(0, Math.round((expirationTimestamp - Date.now()) / 1000));
  const [timeLeft, setTimeLeft] = useState(getSecondsLeft);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is read follows from the time-stamp
  useEffect(() => {
    const timer = setInterval(() => setTimeLeft(getSecondsLeft()), UPDATE_FREQUENCY_MS);
    return () => clearInterval(timer);
  }, [expirationTimestamp]);
  const label = describe(timeLeft, status);
  if (timeLeft <= SECONDS_SHOWN) {
    return (
      <Seconds role="img" aria-label={label} {...tooltip(label)}>
        {timeLeft}
      </Seconds>
    );
  }
  const iconType = getTimerBucketIcon(expirationTimestamp, expirationLength) as MivraIconType;
  return (
    <Clock role="img" aria-label={label} {...tooltip(label)}>
      <MivraIcon iconType={iconType} iconColor="var(--color-text-subtle)" />
    </Clock>
  );
}

function describe(seconds: number, status: Props['status']): string {
  const time = formatTimeLeft(seconds);
  return status
    ? i18n('messageDisappearsIn', [i18n(status === 'read' ? 'messageRead' : 'messageSent'), time])
    : i18n('disappearsIn', time);
}

const Clock = styled.span`
  flex: none;
  line-height: 0;
`;

const Seconds = styled.span`
  background: var(--color-action-btn-bg);
  border-radius: 12px;
  color: var(--color-text-subtle);
  flex: none;
  text-align: center;
  user-select: none;
  width: 60px;
`;
