import { styled } from 'styled-components';

/** In place of a list without rows. It stands a little above the middle. */
export const EmptyList = styled.div<{ $picture: 'EmptyContact' | 'MsgReq' | 'BlockedContact' }>`
  align-items: center;
  color: var(--color-text-subtle);
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 16px;
  justify-content: center;
  padding-bottom: 80px;

  &::before {
    background: var(--image-${({ $picture }) => $picture}) center / contain no-repeat;
    content: '';
    height: 120px;
    width: 160px;
  }
`;
