/** The voice of the other side, by the speaker that the user chose, whichever view shows the call. */
import { useEffect } from 'react';
import { log } from '../../core/log';
import { useVideoCallEventsListener } from './use-call-media';
import { usePlayed } from './use-played';

export function CallSound() {
  const { remoteStream, currentSelectedAudioOutput, isAudioOutputMuted } =
    useVideoCallEventsListener('CallSound', false);
  const element = usePlayed<HTMLAudioElement>(remoteStream?.getAudioTracks()[0]);
  useEffect(() => {
    if (!isAudioOutputMuted) {
      element.current
        ?.setSinkId(currentSelectedAudioOutput)
        .catch(error => log.warn('The sound stays with the speaker that it had:', error));
    }
  }, [element, currentSelectedAudioOutput, isAudioOutputMuted]);
  return <audio ref={element} autoPlay muted={isAudioOutputMuted} />;
}
