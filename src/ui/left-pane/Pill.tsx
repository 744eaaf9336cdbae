/** The tiles of a grid of rooms, and a divider line. */
import { styled } from 'styled-components';
import { oneLine } from '../kit/Text';

const forwardAllBut = (own: string) => ({ shouldForwardProp: (name: string) => name !== own });

/** Keeps its own position, so that a tooltip finds the tile. */
export const PillTooltipWrapper = styled.div.withConfig(forwardAllBut('padding'))<{
  readonly padding?: string;
}>`
  display: flex;
  flex-shrink: 0;
  max-width: 100%;
  padding: ${({ padding }) => padding};
  position: relative;
  white-space: nowrap;
`;

export const PillContainerHoverable = styled.button
  .withConfig(forwardAllBut('margin'))
  .attrs({ type: 'button' })<{ readonly margin?: string }>`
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
  margin: ${({ margin }) => margin};
  max-width: 100%;
  padding: 20px 0;
  transition: all var(--default-duration);
  ${oneLine}

  &:hover {
    background: var(--color-clickable-hovered);
  }
`;

export const PillDivider = styled.div`
  background: var(--color-pill-divider);
  height: 2px;
  margin: 50px 0;
  width: 100%;
`;
