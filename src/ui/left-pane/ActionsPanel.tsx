/** The narrow column at the window's edge: who we are, whether we are connected, and the way to every section. */
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import type { TranslationKey } from '../../core/page-globals';
import type { Theme } from '../../data/settings';
import { setTheme } from '../../messaging/actions/program-settings';
import { openCallHistory } from '../../messaging/calls/open-call-history';
import { getVersion } from '../../shell/page/window-info';
import { getUnreadMessageCount } from '../../state/conversation-list';
import { closeRightPanel } from '../../state/conversations';
import { useConversationBeingRead } from '../../state/hooks';
import { clearSearch } from '../../state/search';
import {
  getFocusedSection,
  SectionType,
  setOverlayMode,
  showLeftPaneSection,
} from '../../state/section';
import type { StoreState } from '../../state/store';
import { getTheme } from '../../state/theme';
import { MivraIcon, type MivraIconType } from '../icons';
import { AvatarSize } from '../kit/Avatar';
import { CountPill, shortenCount } from '../kit/CountPill';
import { tooltip } from '../kit/TooltipHost';
import { NewChatMenu } from './NewChatMenu';
import { OnionStatusLight } from './OnionStatusLight';
import { OurAvatar } from './OurAvatar';
import { LOW_WINDOW, SectionButton } from './SectionButton';

/** In a narrow window it gives way to the messages, before the list does. */
export const RAIL_WIDTH = 'clamp(90px, 100cqw - 660px, 125px)';

export function ActionsPanel() {
  return (
    <Rail aria-label={i18n('sections')}>
      <Us>
        <OurAvatar size={AvatarSize.L} />
        <OnionStatusLight />
      </Us>
      <Sections>
        <NewChatMenu />
        <ChatsButton />
        <CallHistoryButton />
        <SettingsButton />
      </Sections>
      <ThemeSwitch />
      <Version>V {getVersion()}</Version>
    </Rail>
  );
}

function ChatsButton() {
  const dispatch = useDispatch();
  const readId = useConversationBeingRead();
  const unreadCount = useSelector((state: StoreState) => getUnreadMessageCount(state, readId));
  const shownCount = unreadCount > 0 ? shortenCount(unreadCount) : undefined;
  return (
    <SectionButton
      icon="chatBubble"
      label="All Chats"
      isFocused={useSelector(getFocusedSection) === SectionType.Message}
      aria-description={shownCount}
      {...tooltip('All Chats')}
      data-tooltip-place="right"
      onClick={() => {
        dispatch(closeRightPanel());
        dispatch(clearSearch());
        dispatch(showLeftPaneSection(SectionType.Message));
      }}
    >
      {shownCount && <Badge>{shownCount}</Badge>}
    </SectionButton>
  );
}

function CallHistoryButton() {
  const dispatch = useDispatch();
  return (
    <SectionButton
      icon="call"
      label="Call History"
      isFocused={useSelector(getFocusedSection) === SectionType.CallHistory}
      {...tooltip('Call History')}
      data-tooltip-place="right"
      onClick={() => {
        dispatch(closeRightPanel());
        openCallHistory();
        dispatch(showLeftPaneSection(SectionType.CallHistory));
        dispatch(setOverlayMode('call-history'));
      }}
    />
  );
}

function SettingsButton() {
  const dispatch = useDispatch();
  return (
    <SectionButton
      icon="gear"
      label={i18n('settingsHeader')}
      isFocused={useSelector(getFocusedSection) === SectionType.Settings}
      {...tooltip(i18n('settingsHeader'))}
      data-tooltip-place="right"
      onClick={() => {
        dispatch(closeRightPanel());
        dispatch(showLeftPaneSection(SectionType.Settings));
      }}
    />
  );
}

const THEMES: readonly { name: Theme; icon: MivraIconType; label: TranslationKey }[] = [
  { name: 'light', icon: 'sun', label: 'lightTheme' },
  { name: 'dark', icon: 'moon', label: 'darkTheme' },
];

function ThemeSwitch() {
  const theme = useSelector(getTheme);
  return (
    <Themes>
      {THEMES.map(({ name, icon, label }) => (
        <button
          key={name}
          type="button"
          aria-label={i18n(label)}
          aria-pressed={name === theme}
          onClick={() => setTheme(name)}
        >
          <MivraIcon iconType={icon} iconSize={20} />
        </button>
      ))}
    </Themes>
  );
}

const Rail = styled.nav`
  align-items: center;
  display: flex;
  flex: none;
  flex-direction: column;
  padding: 20px 0 16px;
  width: ${RAIL_WIDTH};

  ${LOW_WINDOW} {
    padding: 14px 0 10px;
  }
`;

const Us = styled.div`
  position: relative;
`;

const Sections = styled.div`
  display: grid;
  gap: 10px;
  margin-top: min(32px, 4cqh);

  ${LOW_WINDOW} {
    gap: 2px;
  }
`;

const Badge = styled(CountPill)`
  background: var(--red-area);
  border: 3px solid var(--color-inbox-background);
  border-radius: 13px;
  min-width: 26px;
  position: absolute;
  inset-inline-end: -3px;
  top: -3px;
`;

const Themes = styled.div`
  background: var(--color-action-btn-bg);
  border-radius: 14px;
  display: flex;
  gap: 2px;
  margin-top: auto;
  padding: 4px;

  button {
    align-items: center;
    background: none;
    border: 0;
    border-radius: 10px;
    color: var(--color-action-btn-icon);
    cursor: pointer;
    display: flex;
    height: 32px;
    justify-content: center;
    padding: 0;
    transition: background-color var(--default-duration), color var(--default-duration);
    width: 36px;

    &:hover {
      color: var(--color-text);
    }
    &[aria-pressed='true'] {
      background: var(--color-theme-selected-bg);
      box-shadow: var(--color-mivra-shadow);
      color: var(--color-text);
    }
  }
`;

const Version = styled.span`
  color: var(--color-text-subtle);
  font-size: 12px;
  margin-top: 12px;

  ${LOW_WINDOW} {
    display: none;
  }
`;
