/** A recording before it is sent: to be heard once more, or deleted. */
import { styled } from 'styled-components';
import { formatLength } from '../../../core/time-text';
import { MivraIcon, MivraIconButton } from '../../icons';
import { usePlayback } from './use-playback';

interface Props {
  readonly blob: Blob;
  readonly duration: number;
  readonly onDelete: () => void;
}

export function RecordedVoice({ blob, duration, onDelete }: Props) {
  const { isPlaying, position, play, pause } = usePlayback(blob);
  return (
    <>
      <PlayButton
        type="button"
        aria-label={i18n(isPlaying ? 'pause' : 'play')}
        onClick={isPlaying ? pause : play}
      >
        <MivraIcon iconType={isPlaying ? 'pause' : 'play'} iconSize={18} />
      </PlayButton>
      <Length>
        <MivraIcon iconType="microphone" iconSize={20} />
        <time>{formatLength(position || duration)}</time>
        {' / '}
        <time>{formatLength(duration)}</time>
      </Length>
      <MivraIconButton
        iconType="delete"
        iconSize={22}
        iconColor="var(--red-word)"
        padding="11px"
        aria-label={i18n('delete')}
        onClick={onDelete}
      />
    </>
  );
}

const PlayButton = styled.button`
  align-items: center;
  background: #2f8fff;
  border: 0;
  border-radius: 50%;
  color: #fff;
  cursor: pointer;
  display: flex;
  flex: none;
  height: 36px;
  justify-content: center;
  padding: 0;
  width: 36px;
`;

const Length = styled.span`
  align-items: center;
  color: var(--color-last-msg-txt);
  display: flex;
  flex: 1;
  gap: 6px;
`;
