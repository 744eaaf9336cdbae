/** A notice that is a mere line of text. */
import { styled } from 'styled-components';
import { oneLine } from '../../kit/Text';

export const NoticeLine = styled.div`
  align-items: center;
  color: var(--color-text-subtle);
  display: flex;
  gap: 6px;
  justify-content: center;
  margin: 6px 0 10px;
  padding: 0 20px;

  > span {
    ${oneLine}
  }
`;
