/** Everything new begins here. The menu shows under the pointer, and after a click. */
import { type FocusEvent, type ReactNode, useRef, useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { closeRightPanel } from '../../state/conversations';
import {
  getFocusedSection,
  type OverlayMode,
  SectionType,
  setOverlayMode,
  showLeftPaneSection,
} from '../../state/section';
import { NewChatIcon } from '../icons/pictures/NewChatIcon';
import { SecretGrpIcon } from '../icons/pictures/SecretGrpIcon';
import { SocialGrpIcon } from '../icons/pictures/SocialGrpIcon';
import { SubMenuConnectIcon } from '../icons/pictures/SubMenuConnectIcon';
import { isEscape } from '../kit/use-window-key';
import { SectionButton } from './SectionButton';

interface Entry {
  readonly section: SectionType;
  readonly overlayMode: OverlayMode;
  readonly getLabel: () => string;
  readonly picture: ReactNode;
}

const ENTRIES: readonly Entry[] = [
  {
    section: SectionType.NewChat,
    overlayMode: 'message',
    getLabel: () => i18n('newChat'),
    picture: <NewChatIcon />,
  },
  {
    section: SectionType.Closedgroup,
    overlayMode: 'closed-group',
    getLabel: () => i18n('newSecretGroup'),
    picture: <SecretGrpIcon />,
  },
  {
    section: SectionType.Opengroup,
    overlayMode: 'open-group',
    getLabel: () => 'Social Group',
    picture: <SocialGrpIcon />,
  },
];

export function NewChatMenu() {
  const dispatch = useDispatch();
  const focusedSection = useSelector(getFocusedSection);
  const [isOpen, setIsOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  const close = () => setIsOpen(false);

  function choose({ section, overlayMode }: Entry) {
    dispatch(closeRightPanel());
    // What opens now gives the focus back there, when the menu is long gone.
    opener.current?.focus();
    close();
    dispatch(showLeftPaneSection(section));
    dispatch(setOverlayMode(overlayMode));
  }

  return (
    <Place
      onMouseEnter={() => setIsOpen(true)}
      onMouseLeave={close}
      onKeyDown={event => {
        if (isOpen && isEscape(event.nativeEvent)) {
          // What somebody fills in beside it closes with the next one.
          event.stopPropagation();
          opener.current?.focus();
          close();
        }
      }}
      onBlur={(event: FocusEvent) => {
        if (!event.currentTarget.contains(event.relatedTarget)) {
          close();
        }
      }}
    >
      <SectionButton
        ref={opener}
        icon="newChat"
        label={i18n('newChat')}
        isFocused={isOpen || ENTRIES.some(({ section }) => section === focusedSection)}
        aria-expanded={isOpen}
        onClick={() => {
          dispatch(closeRightPanel());
          setIsOpen(true);
        }}
      />
      {isOpen && (
        <PopOut>
          <SubMenuConnectIcon />
          <Box>
            {ENTRIES.map(entry => (
              <button
                key={entry.section}
                type="button"
                className={entry.section === focusedSection ? 'focused' : undefined}
                onClick={() => choose(entry)}
              >
                {entry.picture}
                {entry.getLabel()}
              </button>
            ))}
          </Box>
        </PopOut>
      )}
    </Place>
  );
}

const Place = styled.div`
  position: relative;
`;

/** Begins at the control, so that the pointer can cross over. */
const PopOut = styled.div`
  align-items: center;
  display: flex;
  inset-inline-start: 100%;
  position: absolute;
  top: 50%;
  translate: 0 -50%;
  z-index: 50;
`;

const Box = styled.div`
  background: var(--color-modal-bg);
  border-radius: 16px;
  box-shadow: 0 12px 32px #0000003d;
  margin-inline-start: -1px;
  padding: 8px;

  @media (forced-colors: active) {
    outline: 1px solid;
  }

  button {
    align-items: center;
    background: none;
    border: 0;
    border-radius: 10px;
    color: var(--color-text);
    cursor: pointer;
    display: flex;
    font: inherit;
    gap: 12px;
    height: 48px;
    min-width: 168px;
    padding-block: 0;
    padding-inline: 10px 16px;
    white-space: nowrap;
    width: 100%;

    &:hover,
    &.focused {
      background: var(--color-confirm-modal-hover-bg);
    }
    &:focus-visible {
      outline-offset: -2px;
    }
  }
`;
