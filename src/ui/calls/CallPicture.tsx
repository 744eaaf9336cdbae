/** What one side of the call shows, mirrored, and what is heard of it. */
import { useEffect, useRef } from 'react';
import { styled } from 'styled-components';
import { log } from '../../core/log';
import { CallManager } from '../../messaging/calls/call-manager';

interface Props {
  readonly stream: MediaStream | null;
  /** The camera is off: what remains is heard. */
  readonly isVideoMuted?: boolean;
  /** A device's id, or "off", as without one. Of all pictures on the screen, one may have it. */
  readonly speaker?: string;
  readonly onPortrait?: (isPortrait: boolean) => void;
  readonly className?: string;
}

export function CallPicture({
  stream,
  isVideoMuted,
  speaker = CallManager.DEVICE_DISABLED_DEVICE_ID,
  onPortrait,
  className,
}: Props) {
  const element = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const video = element.current;
    if (video) {
      video.srcObject = stream;
      return () => {
        video.srcObject = null;
      };
    }
  }, [stream]);

  const isSilent = speaker === CallManager.DEVICE_DISABLED_DEVICE_ID;
  useEffect(() => {
    if (!isSilent) {
      element.current
        ?.setSinkId(speaker)
        .catch(error => log.warn('The sound stays with the speaker that it had:', error));
    }
  }, [speaker, isSilent]);

  return (
    <StyledVideoElement
      ref={element}
      className={className}
      hidden={isVideoMuted}
      autoPlay
      muted={isSilent}
      // Also when the other side turns its device.
      onResize={({ currentTarget: { videoWidth, videoHeight } }) =>
        videoWidth && videoHeight && onPortrait?.(videoWidth < videoHeight)
      }
    />
  );
}

const StyledVideoElement = styled.video`
  border-radius: 16px;
  display: block;
  height: 100%;
  object-fit: cover;
  scale: -1 1;
  width: 100%;

  &[hidden] {
    display: none;
  }
`;
