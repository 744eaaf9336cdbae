/** The left part of the main window: the navigation rail, and the list that belongs to its section. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getFocusedSection, SectionType } from '../../state/section';
import { ActionsPanel } from './ActionsPanel';
import { LeftPaneMessageSection } from './LeftPaneMessageSection';
import { LeftPaneSettingSection } from './LeftPaneSettingSection';
import { NetworkBanner } from './NetworkBanner';
import { OverlayCallHistory } from './OverlayCallHistory';
import { OverlayClosedGroup } from './OverlayClosedGroup';
import { OverlayMessage } from './OverlayMessage';
import { OverlayOpenGroup } from './OverlayOpenGroup';

export function LeftPane() {
  return (
    <Columns>
      <ActionsPanel />
      <LeftPaneSection />
      <NetworkBanner />
    </Columns>
  );
}

function LeftPaneSection() {
  const section = useSelector(getFocusedSection);
  switch (section) {
    case SectionType.Message:
      return <LeftPaneMessageSection />;
    case SectionType.NewChat:
      return <OverlayMessage />;
    case SectionType.Closedgroup:
      return <OverlayClosedGroup />;
    case SectionType.Opengroup:
      return <OverlayOpenGroup />;
    case SectionType.CallHistory:
      return <OverlayCallHistory />;
    case SectionType.Settings:
      return <LeftPaneSettingSection />;
    default:
      return null;
  }
}

const Columns = styled.div`
  display: grid;
  flex: none;
  /* The connection's banner takes its room from the list: what stands there last may be the button to go on. */
  grid-template-rows: minmax(0, 1fr) auto;
  height: 100%;
  position: relative;

  > nav {
    grid-row: 1 / -1;
  }
  > :not(nav) {
    grid-column: 2;
  }
`;
