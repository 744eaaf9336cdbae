/** How much waits unread. */
import { styled } from 'styled-components';

const MAX_COUNT = 99;

export const shortenCount = (count: number): string =>
  count > MAX_COUNT ? `${MAX_COUNT}+` : String(count);

export const CountPill = styled.span`
  background: var(--green-area);
  border-radius: 10px;
  color: #fff;
  flex: none;
  font-size: 12px;
  font-weight: 600;
  line-height: 20px;
  min-width: 20px;
  padding: 0 6px;
  text-align: center;
`;
