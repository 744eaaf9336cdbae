/** How long a disappearing message stays: the last minute in seconds, before that a clock that runs down. */
import { useEffect, useState } from 'react';
import { styled } from 'styled-components';
import { getTimerBucketIcon } from '../../../messaging/conversations/timer-choices';
import type { MivraIconType } from '../../../state/look';
import { MivraIcon } from '../../icons';

const UPDATE_FREQUENCY_MS = 500;
const SECONDS_SHOWN = 60;

interface Props {
  /** Both in milliseconds. */
  readonly expirationLength: number;
  readonly expirationTimestamp: number;
}

export function ExpireTimer({ expirationLength, expirationTimestamp }: Props) {
  const getSecondsLeft = () => Math.max(0, Math.round((expirationTimestamp - Date.now()) / 1000));
  const [timeLeft, setTimeLeft] = useState(getSecondsLeft);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is read follows from the time-stamp
  useEffect(() => {
    const timer = setInterval(() => setTimeLeft(getSecondsLeft()), UPDATE_FREQUENCY_MS);
    return () => clearInterval(timer);
  }, [expirationTimestamp]);
  if (timeLeft <= SECONDS_SHOWN) {
    return <Seconds>{timeLeft}</Seconds>;
  }
  const iconType = getTimerBucketIcon(expirationTimestamp, expirationLength) as MivraIconType;
  return <MivraIcon iconType={iconType} iconColor="var(--color-text-subtle)" />;
}

const Seconds = styled.span`
  background: var(--color-action-btn-bg);
  border-radius: 12px;
  color: var(--color-text-subtle);
  flex: none;
  text-align: center;
  user-select: none;
  width: 60px;
`;
