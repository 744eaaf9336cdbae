/** A row whose parts stand at one height. */
import { styled } from 'styled-components';

export const Flex = styled.div`
  align-items: center;
  display: flex;
`;
