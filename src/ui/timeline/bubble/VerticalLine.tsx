/** The accent bar before what a card or a notice tells. */
import { styled } from 'styled-components';
import type { MessageDirection } from '../../../data/message-record';

export const VerticalLine = styled.span<{ $direction: MessageDirection }>`
  align-self: stretch;
  background: ${({ $direction }) => ($direction === 'incoming' ? 'var(--color-accent)' : '#fff')};
  border-radius: 2px;
  flex: none;
  width: 4px;
`;
