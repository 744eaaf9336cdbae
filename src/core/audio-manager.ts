/** Of all elements with sound in the page, films too, one plays at a time. */

type PlayingAudio = Pick<HTMLMediaElement, 'pause'>;

interface Current {
  readonly audio: PlayingAudio;
  readonly onStop?: () => void;
  readonly onResetWaveform?: () => void;
}

let current: Current | undefined;

/** Stops the element that played until now, if it is another. */
function setCurrent(audio: PlayingAudio, onStop?: () => void, onResetWaveform?: () => void): void {
  const previous = current;
  // First, since the callbacks may come back here.
  current = { audio, onStop, onResetWaveform };
  if (previous && previous.audio !== audio) {
    previous.audio.pause();
    previous.onStop?.();
    previous.onResetWaveform?.();
  }
}

function clearCurrent(audio: PlayingAudio): void {
  if (current?.audio !== audio) {
    return;
  }
  const { onStop } = current;
  current = undefined;
  onStop?.();
}

export const AudioManager = { setCurrent, clearCurrent };
