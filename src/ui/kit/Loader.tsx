/** Covers what it stands in, and keeps clicks off it. */
import { styled } from 'styled-components';

export const Loader = styled.div`
  align-items: center;
  background: var(--color-loader-bg);
  border-radius: inherit;
  display: flex;
  inset: 0;
  justify-content: center;
  position: absolute;
  z-index: 10;
`;
