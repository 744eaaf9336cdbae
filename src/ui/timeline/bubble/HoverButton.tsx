/** A round button that hangs beside a bubble. */
import { styled } from 'styled-components';

export const HoverButton = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 50%;
  color: var(--color-icon);
  cursor: pointer;
  display: flex;
  height: 36px;
  justify-content: center;
  padding: 0;
  transition: background-color var(--default-duration);
  width: 36px;

  &:is(:hover, [aria-expanded='true']) {
    background: var(--color-icon-btn-hover);
  }
`;
