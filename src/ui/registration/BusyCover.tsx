/** Keeps the user waiting where it takes a moment, and unseen where it takes none. */
import { styled } from 'styled-components';
import { Loader } from '../kit/Loader';
import { appear } from '../kit/motion';
import { MivraSpinner } from '../kit/Spinner';

export const BusyCover = () => (
  <Cover>
    <MivraSpinner loading />
  </Cover>
);

const Cover = styled(Loader)`
  animation: ${appear} 0.1s 0.3s backwards;
`;
