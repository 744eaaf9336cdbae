import { useEffect, useRef } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { ContextMenu, type MenuEntry, showContextMenu } from './ContextMenu';

const entries: MenuEntry[] = [
  {
    label: 'Notifications',
    icon: 'notifyBell',
    entries: [
      { label: 'All', isChosen: true },
      { label: 'Disabled', isChosen: false },
    ],
  },
  { label: 'Pin Conversation', icon: 'pinSubMenu' },
  { label: 'Copy Mivra ID', icon: 'copy' },
  { label: 'Change Nickname', icon: 'editNotes' },
  { label: 'Clear Nickname' },
  { label: 'Delete Contact', icon: 'deleteContact', color: 'var(--red-word)', startsGroup: true },
];

function OpenMenu() {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    const timer = setTimeout(() => button.current?.click());
    // Pictures of a whole page resize its window, and menus close then.
    const stop = (event: Event) => event.stopImmediatePropagation();
    addEventListener('resize', stop, { capture: true });
    return () => {
      clearTimeout(timer);
      removeEventListener('resize', stop, { capture: true });
    };
  }, []);
  return (
    <div style={{ height: 280, padding: 10 }}>
      <button ref={button} type="button" onClick={event => showContextMenu('fixture-menu', event)}>
        Open
      </button>
      <ContextMenu id="fixture-menu" entries={entries} />
    </div>
  );
}

export default { open: () => <OpenMenu /> } satisfies Fixtures;
