/** How far the call is. Each of them shows in its own state only. */
import { useEffect, useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { CallManager } from '../../messaging/calls/call-manager';
import {
  getCallWithFocusedConvoIsOffering,
  getCallWithFocusedConvosIsConnected,
  getCallWithFocusedConvosIsConnecting,
} from '../../state/calls';
import { useModuloWithTripleDots } from '../../state/view-hooks';

export function RingingLabel({ isOutSideInConvo }: { readonly isOutSideInConvo?: boolean }) {
  const text = i18n('ringing');
  return (
    useSelector(getCallWithFocusedConvoIsOffering) && (
      <Label role="status">{isOutSideInConvo ? text : <ComingDots text={text} />}</Label>
    )
  );
}

export function ConnectingLabel() {
  return (
    useSelector(getCallWithFocusedConvosIsConnecting) && (
      <Label role="status">
        <ComingDots text={i18n('establishingConnection')} />
      </Label>
    )
  );
}

const DURATION_INTERVAL_MS = 100;

export function DurationLabel() {
  const isConnected = useSelector(getCallWithFocusedConvosIsConnected);
  const [duration, setDuration] = useState(CallManager.getCurrentCallDuration);
  useEffect(() => {
    const timer = setInterval(
      // After a new connection it starts again, and the last one shows until then.
      () => setDuration(last => CallManager.getCurrentCallDuration() || last),
      DURATION_INTERVAL_MS,
    );
    return () => clearInterval(timer);
  }, []);
  return (
    isConnected && Boolean(duration) && <Label as="time">{formatDuration(duration ?? 0)}</Label>
  );
}

function formatDuration(seconds: number): string {
  const inTwoDigits = (count: number) => String(Math.floor(count) % 60).padStart(2, '0');
  return `${Math.floor(seconds / 3600)}:${inTwoDigits(seconds / 60)}:${inTwoDigits(seconds)}`;
}

/** The dots at its end come one by one. Those to come keep their room, so that the text stays where it is. */
export function ComingDots({ text }: { readonly text: string }) {
  const shown = useModuloWithTripleDots(text, 3, 1000);
  return (
    // Read out once, not with each dot.
    <bdi role="img" aria-label={text}>
      <span aria-hidden>
        {shown}
        <span style={{ visibility: 'hidden' }}>{text.slice(shown.length)}</span>
      </span>
    </bdi>
  );
}

const Label = styled.small`
  color: var(--color-text-subtle);
  display: block;
  font-size: 13px;
  font-variant-numeric: tabular-nums;
`;
