/** Lets one audio element play at a time in the whole page. */

type PlayingAudio = Pick<HTMLAudioElement, 'pause'>;

interface Current {
  readonly audio: PlayingAudio;
  readonly onStop?: () => void;
  readonly onResetWaveform?: () => void;
}

let current: Current | undefined;

/** Stops the element that played until now, if it is another. */
export function setCurrent(
  audio: PlayingAudio,
  onStop?: () => void,
  onResetWaveform?: () => void,
): void {
  const previous = current;
  // First, since the callbacks may come back here.
  current = { audio, onStop, onResetWaveform };
  if (previous && previous.audio !== audio) {
    previous.audio.pause();
    previous.onStop?.();
    previous.onResetWaveform?.();
  }
}

export function clearCurrent(audio: PlayingAudio): void {
  if (current?.audio !== audio) {
    return;
  }
  const { onStop } = current;
  current = undefined;
  onStop?.();
}
