/** A recording before it is sent: to be heard once more, or deleted. */
import { styled } from 'styled-components';
import { formatLength } from '../../../core/time-text';
import { MivraIcon, MivraIconButton } from '../../icons';
import { PlayButton } from '../../media/PlayButton';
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
      <PlayButton isPlaying={isPlaying} play={play} pause={pause} />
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

const Length = styled.span`
  align-items: center;
  color: var(--color-last-msg-txt);
  display: flex;
  flex: 1;
  gap: 6px;
`;
