/** What the camera of one side takes, mirrored. It has no sound: `CallSound` plays that. */
import { styled } from 'styled-components';
import { usePlayed } from './use-played';

interface Props {
  readonly stream: MediaStream | null;
  readonly onPortrait?: (isPortrait: boolean) => void;
  readonly className?: string;
}

export function CallPicture({ stream, onPortrait, className }: Props) {
  return (
    <StyledVideoElement
      ref={usePlayed<HTMLVideoElement>(stream?.getVideoTracks()[0])}
      className={className}
      autoPlay
      muted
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
`;
