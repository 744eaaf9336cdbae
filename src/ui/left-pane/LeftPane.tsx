/** The left part of the main window: the navigation rail, and the list that belongs to its section. */
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { isMacOS } from '../../core/operating-system';
import { matches } from '../../shell/page/application-menu';
import { getFocusedSection, SectionType, showLeftPaneSection } from '../../state/section';
import { getTopDialog } from '../kit/use-dialog';
import { useWindowKey } from '../kit/use-window-key';
import { ActionsPanel } from './ActionsPanel';
import { LeftPaneMessageSection } from './LeftPaneMessageSection';
import { LeftPaneSettingSection } from './LeftPaneSettingSection';
import { NetworkBanner } from './NetworkBanner';
import { OverlayCallHistory } from './OverlayCallHistory';
import { OverlayClosedGroup } from './OverlayClosedGroup';
import { OverlayMessage } from './OverlayMessage';
import { OverlayOpenGroup } from './OverlayOpenGroup';

export function LeftPane() {
  const columns = useRef<HTMLDivElement>(null);
  const dispatch = useDispatch();
  // As everywhere, this key leads to the search: here to that among chats and messages.
  useWindowKey(event => {
    const isSearchKey = matches('Control+F', event) || matches('Command+F', event);
    if (isSearchKey && event.metaKey === isMacOS() && !getTopDialog()) {
      flushSync(() => dispatch(showLeftPaneSection(SectionType.Message)));
      columns.current?.querySelector<HTMLElement>('[role="search"] input')?.focus();
    }
  });
  return (
    <Columns ref={columns}>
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
