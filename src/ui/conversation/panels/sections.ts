/** The boxes that the details of a conversation stand in. */
import { styled } from 'styled-components';

export const Box = styled.section`
  background: var(--color-conversation-item-has-unread);
  border-radius: 16px;
  padding: 6px 0;
`;

/** A title and what can be done there, below it in languages with long words. */
export const BoxHead = styled.header`
  align-items: center;
  display: flex;
  flex-wrap: wrap;
  gap: 0 10px;
  justify-content: end;
  min-height: 38px;
  padding: 0 14px;

  h4 {
    flex: 1;
    font-size: 14px;
    font-weight: 500;
    margin: 0;
  }
  .square {
    border-radius: 8px;
    color: var(--green-word);
    font-size: 14px;
    font-weight: 500;
    padding: 8px;

    &:hover:not(.disabled) {
      background: var(--color-icon-btn-hover);
    }
    &.disabled {
      color: var(--color-disableTxt);
    }
  }
`;

/** Opens what its title says. */
export const RowButton = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 16px;
  color: var(--color-text);
  cursor: pointer;
  display: flex;
  font-size: 14px;
  font-weight: 500;
  gap: 10px;
  justify-content: space-between;
  min-height: 38px;
  padding: 4px 14px;
  text-align: start;
  transition: background-color var(--default-duration);
  width: 100%;

  &:hover {
    background: var(--color-icon-btn-hover);
  }
  &:focus-visible {
    outline-offset: -2px;
  }
`;
