/** The look of what goes with a message and stands above its text. */
import { css } from 'styled-components';

export const aboveText = css`
  align-items: center;
  border-bottom: 1px solid var(--color-mivra-border);
  display: flex;
  gap: 12px;
  margin: 0 14px;
  padding: 12px 0;
`;
