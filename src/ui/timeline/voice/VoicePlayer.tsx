/** Plays a recording in its bubble. All players share the one audio element of the window. */
import type { ReactNode } from 'react';
import { formatLength } from '../../../core/time-text';
import type { PropsForAttachment } from '../../../state/message-props';
import type { Waveform } from '../../../state/surroundings';
import { PlayerRow } from './PlayerRow';
import { usePlayNext } from './use-play-next';
import { usePlayback } from './use-playback';
import { useWaveform } from './use-waveform';
import { WaveformBars } from './WaveformBars';

interface Props {
  /** The message, with a blank and a number behind it for each further recording. */
  readonly playId: string;
  readonly attachment: PropsForAttachment;
  /** Its place in the message. */
  readonly index: number;
  /** For one that cannot be played, or must not. */
  readonly instead?: ReactNode;
}

const SPEEDS = [1, 1.5, 2];

export function VoicePlayer({ instead, ...props }: Props) {
  const { isUnreadable, ...waveform } = useWaveform(props.attachment);
  return isUnreadable ? instead : <Player {...props} {...waveform} />;
}

interface PlayerProps extends Omit<Props, 'instead'>, Waveform {
  /** By then the recording has done no harm where it can't do any. */
  readonly hasPeaks: boolean;
}

function Player({ playId, attachment, index, peaks, duration, hasPeaks }: PlayerProps) {
  const playback = usePlayback(playId, attachment, hasPeaks, usePlayNext(playId));
  const remaining = Math.max(0, duration - (playback.isCurrent ? playback.position : 0));
  return (
    <PlayerRow
      playback={playback}
      duration={duration}
      speeds={SPEEDS}
      time={formatLength(remaining)}
      drawProgress={progress => <WaveformBars peaks={peaks} progress={progress} />}
      index={index}
    />
  );
}
