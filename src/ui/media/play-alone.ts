import type { SyntheticEvent } from 'react';
import { AudioManager } from '../../core/audio-manager';

type MediaEvent = SyntheticEvent<HTMLMediaElement>;

/** For an element that plays what the user chose: it stops what played before. */
export const playAlone = {
  onPlay: ({ currentTarget }: MediaEvent) => AudioManager.setCurrent(currentTarget),
  onPause: ({ currentTarget }: MediaEvent) => AudioManager.clearCurrent(currentTarget),
};
