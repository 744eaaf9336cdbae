/** Plays a recording on an audio element of its own, with a plain bar in place of the waveform. */
import { useCallback } from 'react';
import { useStore } from 'react-redux';
import { styled } from 'styled-components';
import { formatLength } from '../../../core/time-text';
import { setNextMessageToPlayId } from '../../../state/conversations';
import type { PropsForAttachment } from '../../../state/message-props';
import type { StoreState } from '../../../state/store';
import { AudioPlayerProvider } from '../../media/AudioPlayer';
import { PlayerRow } from './PlayerRow';
import { findNextToPlay } from './use-play-next';
import { usePlayback } from './use-playback';
import { useWaveform } from './use-waveform';

interface Props {
  readonly messageId: string;
  readonly attachment: PropsForAttachment;
}

const SPEEDS = [1, 1.5];

export const AudioPlayerWithEncryptedFile = (props: Props) => (
  <AudioPlayerProvider>
    <Player {...props} />
  </AudioPlayerProvider>
);

function Player({ messageId, attachment }: Props) {
  const store = useStore<StoreState>();
  const { duration, hasPeaks } = useWaveform(attachment);
  const playNext = useCallback(() => {
    const next = findNextToPlay(store.getState(), messageId);
    if (next) {
      store.dispatch(setNextMessageToPlayId(next));
    }
  }, [store, messageId]);
  const playback = usePlayback(messageId, attachment, hasPeaks, playNext);
  return (
    <PlayerRow
      playback={playback}
      duration={duration}
      speeds={SPEEDS}
      time={`${formatLength(playback.position)} / ${formatLength(duration)}`}
      drawProgress={progress => (
        <Bar>
          <span style={{ width: `${progress * 100}%` }} />
        </Bar>
      )}
      index={0}
    />
  );
}

const Bar = styled.span`
  background: var(--unplayed);
  border-radius: 2px;
  height: 4px;
  inset: 13px 0 auto;
  position: absolute;

  > span {
    background: var(--played);
    border-radius: 2px;
    display: block;
    height: 100%;
  }
`;
