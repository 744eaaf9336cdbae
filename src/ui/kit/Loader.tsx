/** Covers what it stands in, and keeps clicks off it. */
import { styled } from 'styled-components';
import { comeLate } from './motion';

export const Loader = styled.div`
  align-items: center;
  animation: ${comeLate} 0.3s;
  background: var(--color-loader-bg);
  border-radius: inherit;
  display: flex;
  inset: 0;
  justify-content: center;
  position: absolute;
  z-index: 10;
`;
