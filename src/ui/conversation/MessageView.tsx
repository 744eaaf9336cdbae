/** Stands where a conversation would, while none is open. */
import { styled } from 'styled-components';

export function MessageView() {
  return (
    <EmptyPanel>
      <EmptyChatPicture />
    </EmptyPanel>
  );
}

/** Its content stands a little above the middle. */
export const EmptyPanel = styled.div`
  align-items: center;
  display: flex;
  flex: 1;
  gap: 48px;
  justify-content: center;
  overflow-y: auto;
  padding: 20px 20px 80px;
`;

export const EmptyChatPicture = styled.div`
  background: var(--image-EmptyChatImg) center / contain no-repeat;
  flex: 0 1 200px;
  height: 170px;
`;
