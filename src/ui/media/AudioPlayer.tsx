/** The one audio element of the window: whatever starts to play stops what played before. */
import {
  createContext,
  type ReactNode,
  type RefObject,
  use,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useSelector } from 'react-redux';
import { log } from '../../core/log';
import { getHasOngoingCall } from '../../state/calls';
import { playAlone } from './play-alone';

interface AudioPlayer {
  /** `resetCurrentAudio` lets the item show itself stopped once another source takes its place. */
  playAudio(id: string, src: string, resetCurrentAudio: () => void): void;
  pauseAudio(): void;
  /** In seconds. */
  seekTo(time: number): void;
  readonly currentPlayingId: string | undefined;
  /** For its events, its position and its speed. */
  readonly audioRef: RefObject<HTMLAudioElement | null>;
  handleAudioEnded(): void;
}

const AudioPlayerContext = createContext<AudioPlayer | undefined>(undefined);

/** Of the item that played last; it outlives the provider. */
let onResetCurrentAudio: (() => void) | undefined;

export function AudioPlayerProvider({ children }: { readonly children: ReactNode }) {
  const audioRef = useRef<HTMLAudioElement>(null);
  const [currentPlayingId, setCurrentPlayingId] = useState<string>();
  const isInCall = useSelector(getHasOngoingCall);
  // The other side would hear it, too.
  useEffect(() => {
    if (isInCall) {
      audioRef.current?.pause();
    }
  }, [isInCall]);

  const player = useMemo<AudioPlayer>(
    () => ({
      playAudio(id, src, resetCurrentAudio) {
        const audio = audioRef.current;
        if (!audio) {
          return;
        }
        // The attribute: the property is the complete address.
        if (audio.getAttribute('src') !== src) {
          onResetCurrentAudio?.();
          const { currentTime, playbackRate } = audio;
          audio.src = src;
          // The address of a file changes when nobody has asked for it for a while.
          if (id === currentPlayingId) {
            audio.currentTime = currentTime;
            audio.playbackRate = playbackRate;
          }
        }
        onResetCurrentAudio = resetCurrentAudio;
        setCurrentPlayingId(id);
        audio.play().catch(error => log.warn('Cannot play the audio:', error));
      },
      pauseAudio: () => audioRef.current?.pause(),
      seekTo(time) {
        if (audioRef.current) {
          audioRef.current.currentTime = time;
        }
      },
      currentPlayingId,
      audioRef,
      handleAudioEnded() {
        const audio = audioRef.current;
        if (audio) {
          audio.removeAttribute('src');
          audio.srcObject = null;
        }
        setCurrentPlayingId(undefined);
      },
    }),
    [currentPlayingId],
  );

  return (
    <AudioPlayerContext value={player}>
      {children}
      <audio
        ref={audioRef}
        preload="metadata"
        hidden
        onEnded={player.handleAudioEnded}
        {...playAlone}
      />
    </AudioPlayerContext>
  );
}

export function useAudioPlayer(): AudioPlayer {
  const player = use(AudioPlayerContext);
  if (!player) {
    throw new Error('useAudioPlayer must be used inside AudioPlayerProvider');
  }
  return player;
}
