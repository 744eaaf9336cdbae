/** The tiles of a grid of rooms. */
import { styled } from 'styled-components';
import { oneLine } from '../kit/Text';

export const PillContainerHoverable = styled.button.attrs({ type: 'button' })`
  align-items: center;
  background: var(--color-conversation-item-selected);
  border: 0;
  border-radius: 16px;
  color: var(--color-text);
  cursor: pointer;
  display: flex;
  flex: 1 0 auto;
  flex-direction: column;
  font-family: 'OpenSans', sans-serif;
  font-weight: 400;
  justify-content: center;
  max-width: 100%;
  padding: 20px 0;
  transition: all var(--default-duration);
  ${oneLine}

  &:hover {
    background: var(--color-clickable-hovered);
  }
`;
