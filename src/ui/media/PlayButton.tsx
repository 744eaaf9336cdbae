import { styled } from 'styled-components';
import { MivraIcon } from '../icons';

interface Props {
  readonly isPlaying: boolean;
  readonly play: () => void;
  readonly pause: () => void;
}

export const PlayButton = ({ isPlaying, play, pause }: Props) => (
  <Round
    type="button"
    aria-label={i18n(isPlaying ? 'pause' : 'play')}
    onClick={isPlaying ? pause : play}
  >
    <MivraIcon iconType={isPlaying ? 'pause' : 'play'} iconSize={18} />
  </Round>
);

const Round = styled.button`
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
