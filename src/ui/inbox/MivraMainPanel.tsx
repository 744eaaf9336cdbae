/** Fills the window beside the left column. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getFocusedSettingsSection } from '../../state/section';
import { SmartMivraConversation } from '../conversation/SmartMivraConversation';
import { MivraSettingsView } from '../settings/MivraSettingsView';

export function MivraMainPanel() {
  const settingsCategory = useSelector(getFocusedSettingsSection);
  return (
    <Panel>
      {settingsCategory ? (
        <MivraSettingsView category={settingsCategory} />
      ) : (
        <SmartMivraConversation />
      )}
    </Panel>
  );
}

const Panel = styled.main`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
`;
