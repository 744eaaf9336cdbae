/** What can stand over a list of the left pane: who we are, and where. */
import type { ReactNode } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { toggleTheme } from '../../messaging/actions/program-settings';
import {
  getFocusedSection,
  getOverlayMode,
  SectionType,
  setOverlayMode,
} from '../../state/section';
import { type IconSize, MivraIcon, MivraIconButton } from '../icons';
import { CustomIconButton } from '../icons/CustomIconButton';
import { AvatarSize } from '../kit/Avatar';
import { tooltip } from '../kit/TooltipHost';
import { OurAvatar } from './OurAvatar';

/**
 * Picks its parts from two pieces of state, the focused section and the overlay mode. Settings
 * show a gear instead of our avatar and go without the shadow; the button for the themes is there
 * in each case.
 */
export function LeftPaneSectionHeader() {
  const section = useSelector(getFocusedSection);
  // Both must hold. If the mode is still 'message-requests' while the settings have the focus, the
  // title is that of the settings and no button leads back.
  const areRequestsOpen =
    useSelector(getOverlayMode) === 'message-requests' && section === SectionType.Message;
  const isSettings = section === SectionType.Settings;
  // Sections without an entry, such as NewChat, fall back to the program's name in the heading. An
  // open list of requests comes before this table.
  const titles: { readonly [Section in SectionType]?: string } = {
    [SectionType.Contact]: i18n('contactsHeader'),
    [SectionType.Settings]: i18n('settingsHeader'),
  };
  return (
    <Row className={isSettings ? undefined : 'lifted'}>
      {areRequestsOpen && <BackButton iconSize="medium" />}
      {isSettings ? (
        <MivraIcon iconType="gear" iconSize="large" />
      ) : (
        <OurAvatar size={AvatarSize.M} />
      )}
      <h3>{areRequestsOpen ? i18n('messageRequests') : (titles[section] ?? 'Mivra')}</h3>
      <span {...tooltip('Themes')} data-tooltip-place="bottom">
        <CustomIconButton customIcon={<DayNight />} aria-label="Themes" onClick={toggleTheme} />
      </span>
    </Row>
  );
}

interface OverlayHeaderProps {
  readonly title: ReactNode;
  readonly subtitle: ReactNode;
  readonly hideExit?: boolean;
}

/**
 * Has the same row as the section header but neither shadow nor theme button. The way back is
 * there unless hideExit is set, so a caller that hides it has to offer another one where leaving
 * is possible.
 */
export const OverlayHeader = ({ title, subtitle, hideExit = false }: OverlayHeaderProps) => (
  <>
    <Row>
      {!hideExit && <BackButton iconSize="small" />}
      <OurAvatar size={AvatarSize.M} />
      <h3>{title}</h3>
    </Row>
    <Subtitle>{subtitle}</Subtitle>
  </>
);

/**
 * Clears the overlay mode and leaves the focused section as it is. Both headers use it, so a
 * change here affects each of them.
 */
function BackButton({ iconSize }: { readonly iconSize: IconSize }) {
  const dispatch = useDispatch();
  return (
    <MivraIconButton
      iconType="chevron"
      iconSize={iconSize}
      iconRotation={90}
      padding="8px"
      aria-label={i18n('goBack')}
      onClick={() => dispatch(setOverlayMode(undefined))}
    />
  );
}

/**
 * The heading takes the free room and so pushes what follows to the end. Without the zero minimum
 * width a long word would keep it from shrinking and push the button out of the row.
 */
const Row = styled.header`
  align-items: center;
  display: flex;
  flex: none;
  gap: 10px;
  min-height: 64px;
  padding: 8px 10px;

  /* Only below it. */
  &.lifted {
    box-shadow: 0 6px 6px -6px #00000029;
  }

  h3 {
    flex: 1;
    font-size: var(--font-size-h3);
    margin: 0;
    min-width: 0;
    overflow-wrap: anywhere;
  }
`;

/** The theme to which a click leads. */
const DayNight = styled.span`
  background: var(--image-DayNight) center / contain no-repeat;
  height: 24px;
  margin: 8px;
  width: 24px;
`;

/** Between two lines, the one in our colour as long as the words. */
const Subtitle = styled.h4`
  border-bottom: 1px solid var(--color-text);
  flex: none;
  font-size: 13px;
  font-weight: 500;
  margin: 0;
  text-align: center;

  &::after {
    background: var(--color-accent);
    content: '';
    display: block;
    height: 2px;
    margin: 6px auto 8px;
    width: 60%;
  }
`;
