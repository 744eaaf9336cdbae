/** The left part of the main window: the navigation rail, and the list that belongs to its section. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getFocusedSection, SectionType } from '../../state/section';
import { ActionsPanel } from './ActionsPanel';
import { LeftPaneMessageSection } from './LeftPaneMessageSection';
import { NetworkBanner } from './NetworkBanner';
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
    default:
      return null;
  }
}

const Columns = styled.div`
  display: flex;
  flex: none;
  height: 100%;
  position: relative;

  /* The last rows can come out from under the connection's banner, and do so when the keyboard leads there. */
  &:has(> [role='status']) {
    ul {
      margin-bottom: 70px;
    }
    li {
      scroll-margin-bottom: 70px;
    }
  }
`;
