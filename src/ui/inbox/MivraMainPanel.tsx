/** Fills the window beside the left column. */
import { styled } from 'styled-components';
import { useAppIsFocused } from '../../state/view-hooks';
import { SmartMivraConversation } from '../conversation/SmartMivraConversation';

export function MivraMainPanel() {
  useAppIsFocused();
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
