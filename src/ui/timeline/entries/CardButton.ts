import { styled } from 'styled-components';

/** A card whose bubble can be clicked anywhere. */
export const CardButton = styled.button`
  background: none;
  border: 0;
  border-radius: 10px;
  color: inherit;
  cursor: pointer;
  display: block;
  font: inherit;
  padding: 0;
  text-align: start;

  &::after {
    content: '';
    inset: 0;
    position: absolute;
  }
`;
