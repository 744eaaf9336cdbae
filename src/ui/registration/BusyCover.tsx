/** Keeps the user waiting where it takes a moment, and unseen where it takes none. */
import { keyframes, styled } from 'styled-components';
import { Loader } from '../kit/Loader';
import { MivraSpinner } from '../kit/Spinner';

export const BusyCover = () => (
  <Cover>
    <MivraSpinner loading />
  </Cover>
);

const appear = keyframes`
  from { opacity: 0; }
`;

const Cover = styled(Loader)`
  animation: ${appear} 0.1s 0.3s backwards;
`;
