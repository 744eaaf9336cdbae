/** A button in a bubble: a picture, and two lines beside it. */
import { styled } from 'styled-components';

export const FileLine = styled.button.attrs({ type: 'button' })`
  align-items: center;
  border: 0;
  color: inherit;
  cursor: pointer;
  display: flex;
  font-size: 13px;
  gap: 10px;
  line-height: 1.5;
  text-align: start;

  > .words {
    display: grid;
    min-width: 0;
  }
`;
