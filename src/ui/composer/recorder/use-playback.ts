/** Plays a recording that is not sent yet, on the window's one audio element. */
import { useEffect, useReducer, useState } from 'react';
import { useAudioPlayer } from '../../media/AudioPlayer';

const EVENTS = ['play', 'pause', 'timeupdate'] as const;

export function usePlayback(blob: Blob) {
  const { currentPlayingId, audioRef, playAudio, pauseAudio, handleAudioEnded } = useAudioPlayer();
  const [url, setUrl] = useState('');
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isCurrent = url !== '' && currentPlayingId === url;
  const audio = isCurrent ? audioRef.current : null;

  useEffect(() => {
    const created = URL.createObjectURL(blob);
    setUrl(created);
    return () => URL.revokeObjectURL(created);
  }, [blob]);

  useEffect(() => {
    if (!audio) {
      return;
    }
    for (const event of EVENTS) {
      audio.addEventListener(event, redraw);
    }
    return () => {
      for (const event of EVENTS) {
        audio.removeEventListener(event, redraw);
      }
      // Whoever deletes or sends it has heard enough. Another recording may have taken the element.
      if (audio.getAttribute('src') === url) {
        audio.pause();
        handleAudioEnded();
      }
    };
  }, [audio, url, handleAudioEnded]);

  return {
    isPlaying: audio ? !audio.paused : false,
    /** Seconds. */
    position: audio?.currentTime ?? 0,
    play: () => playAudio(url, url, redraw),
    pause: pauseAudio,
  };
}
