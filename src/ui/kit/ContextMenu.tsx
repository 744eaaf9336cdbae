/** The look and the ways of all context menus. One is drawn beside its opener, and waits there to be shown. */
import type { MouseEvent, ReactElement } from 'react';
import { contextMenu, Item, Menu, Separator, Submenu } from 'react-contexify';
import 'react-contexify/ReactContexify.css';
import { keyframes, styled } from 'styled-components';
import { MivraIcon, type MivraIconType } from '../icons';

export interface MenuEntry {
  readonly label: string;
  readonly icon?: MivraIconType | ReactElement;
  /** Of the label and the icon. */
  readonly color?: string;
  readonly onClick?: () => unknown;
  /** Opens beside the entry. */
  readonly entries?: readonly MenuEntry[];
  /** Given for each of several choices, of which one holds. */
  readonly isChosen?: boolean;
  /** A line stands above it. */
  readonly startsGroup?: boolean;
}

interface Props {
  /** Unique in the window. */
  readonly id: string;
  readonly entries: readonly MenuEntry[];
  /** It grows upwards from its place, and closes as the pointer leaves it. */
  readonly isAbove?: boolean;
  readonly onClose?: () => void;
}

export function ContextMenu({ id, entries, isAbove, onClose }: Props) {
  return (
    <StyledMenu
      id={id}
      className={isAbove ? 'above' : undefined}
      animation={{ enter: 'grow', exit: false }}
      disableBoundariesCheck={isAbove}
      onMouseLeave={isAbove ? hideContextMenus : undefined}
      onVisibilityChange={isVisible => {
        if (!isVisible) {
          giveFocusBack();
          onClose?.();
        }
      }}
    >
      {entries.flatMap(drawEntry)}
    </StyledMenu>
  );
}

let previousFocus: Element | null = null;

/** At the given place of the window, else at the pointer, or at the element that was clicked by keyboard. */
export function showContextMenu(
  id: string,
  event: MouseEvent,
  place?: { readonly x: number; readonly y: number },
): void {
  previousFocus = document.activeElement;
  // The menu reckons in the window's pixels, which aren't those of the zoomed page.
  const root = document.documentElement;
  root.style.setProperty('--window-zoom', String(root.currentCSSZoom ?? 1));
  const { left, bottom } = event.currentTarget.getBoundingClientRect();
  const isByKeyboard = event.type === 'click' && event.detail === 0;
  contextMenu.show({
    id,
    event,
    position: place ?? (isByKeyboard ? { x: left, y: bottom } : null),
  });
}

export const hideContextMenus = (): void => contextMenu.hideAll();

function giveFocusBack(): void {
  // A dialog that the menu opened has it already.
  if (document.activeElement === document.body) {
    (previousFocus as HTMLElement | null)?.focus();
  }
  // Menus that were not open hear of a closing, too.
  previousFocus = null;
}

/** The menu hands what it needs to its direct children only: hence no component. */
function drawEntry(entry: MenuEntry): ReactElement[] {
  const { label, color, onClick, entries, startsGroup } = entry;
  const content = (
    <>
      {drawMark(entry)}
      <Label style={{ color }}>{label}</Label>
    </>
  );
  return [
    ...(startsGroup ? [<Separator key={`${label}-line`} />] : []),
    entries ? (
      <Submenu
        key={label}
        label={content}
        arrow={<MivraIcon iconType="chevron" iconSize="small" iconRotation={268} />}
      >
        {entries.flatMap(drawEntry)}
      </Submenu>
    ) : (
      <Item key={label} onClick={() => onClick?.()}>
        {content}
      </Item>
    ),
  ];
}

function drawMark({ icon, color, isChosen }: MenuEntry) {
  if (isChosen !== undefined) {
    const markColor = isChosen ? '#108D32' : 'var(--color-action-btn-icon)';
    return <MivraIcon iconType="circle" iconSize={10} iconColor={markColor} />;
  }
  return typeof icon === 'string' ? (
    <MivraIcon iconType={icon} iconSize={20} iconColor={color} />
  ) : (
    icon
  );
}

const Label = styled.span`
  flex: 1;
  padding: 0 10px 0 12px;
`;

const grow = keyframes`
  from { opacity: 0; scale: 0.97; }
`;
const appear = keyframes`
  from { opacity: 0; }
`;

const StyledMenu = styled(Menu)`
  --contexify-zIndex: 150;
  --contexify-menu-minWidth: calc(232px * var(--window-zoom, 1));
  --contexify-menu-padding: 8px;
  --contexify-menu-radius: 16px;
  --contexify-menu-bgColor: var(--color-context-menu-bg);
  --contexify-menu-shadow: 0 12px 32px #0000003d, inset 0 0 0 1px var(--color-mivra-border);
  --contexify-separator-color: var(--color-mivra-border);
  --contexify-separator-margin: 6px 10px;
  --contexify-itemContent-padding: 0 10px;
  --contexify-activeItem-radius: 10px;
  --contexify-item-color: var(--color-text);
  --contexify-activeItem-color: var(--color-text);
  --contexify-activeItem-bgColor: var(--color-context-menu-hover-bg);
  --contexify-arrow-color: var(--color-text);
  --contexify-activeArrow-color: var(--color-text);

  zoom: calc(1 / var(--window-zoom, 1));

  > * {
    zoom: var(--window-zoom, 1);
  }

  &.above {
    translate: 0 -100%;
  }

  &.contexify_willEnter-grow {
    animation: ${grow} 0.15s cubic-bezier(0.2, 0.8, 0.2, 1);

    @media (prefers-reduced-motion: reduce) {
      animation: ${appear} 0.1s;
    }
  }

  .contexify_itemContent {
    min-height: 38px;
  }
  /* The look of the entry that the submenu belongs to stays off the submenu's own. */
  .contexify_submenu-isOpen {
    background: none;
  }
  .contexify_item:focus-visible > .contexify_itemContent {
    outline: 2px solid var(--focus-ring);
    outline-offset: -2px;
  }
`;
