/** The ground of whatever stands beside the navigation rail. */
import { styled } from 'styled-components';

export const Panel = styled.section`
  background: var(--color-conversation-list);
  border-radius: 20px;
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 6px;
  margin: 10px 0;
  overflow: hidden;
  padding: 10px 8px 0;
  position: relative;
  width: clamp(290px, 27vw, 360px);
`;
