/** Fills the window beside the left column. */
import { styled } from 'styled-components';
import { SmartMivraConversation } from '../conversation/SmartMivraConversation';

export function MivraMainPanel() {
  return (
    <Panel>
      <SmartMivraConversation />
    </Panel>
  );
}

const Panel = styled.main`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
`;
