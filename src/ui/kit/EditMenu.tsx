/**
 * The context menu for fields and selected text, in place of the browser's own: that one offers to search the web for what
 * was selected.
 */
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { EditingRole } from '../../shell/menu';
import { send } from '../../shell/page/connection';
import { ContextMenu, type MenuEntry, showContextMenu } from './ContextMenu';

export interface Misspelling {
  readonly suggestions: readonly string[];
  replace(suggestion: string): void;
}

type MisspellingFinder = (event: MouseEvent) => Promise<Misspelling | undefined>;

/** Editors that check their words tell here how to find the one that was clicked. */
export const misspellingFinders = new WeakMap<Element, MisspellingFinder>();

const MENU_ID = 'edit-menu';

const FIELDS =
  'input:not([type="checkbox"], [type="radio"], [type="range"], [type="file"]), textarea, [contenteditable="true"]';

export function EditMenu() {
  const [entries, setEntries] = useState<readonly MenuEntry[]>([]);
  useEffect(() => {
    async function open(event: MouseEvent): Promise<void> {
      // Whatever has a menu of its own has shown it by now.
      if (event.defaultPrevented || !(event.target instanceof Element)) {
        return;
      }
      const field = event.target.closest(FIELDS);
      const editing = findEditingEntries(field);
      if (editing.length === 0) {
        return;
      }
      const misspelling = field && (await misspellingFinders.get(field)?.(event));
      // The menu must have its entries to be shown.
      flushSync(() => setEntries(joinGroups(findSuggestions(misspelling), editing)));
      showContextMenu(MENU_ID, event);
    }
    document.addEventListener('contextmenu', open);
    return () => document.removeEventListener('contextmenu', open);
  }, []);
  return <ContextMenu id={MENU_ID} entries={entries} />;
}

function findSuggestions(misspelling: Misspelling | null | undefined): MenuEntry[] {
  if (!misspelling) {
    return [];
  }
  return misspelling.suggestions.length === 0
    ? [{ label: i18n('contextMenuNoSuggestions'), isDisabled: true }]
    : misspelling.suggestions.map(suggestion => ({
        label: suggestion,
        onClick: () => misspelling.replace(suggestion),
      }));
}

function findEditingEntries(field: Element | null): MenuEntry[] {
  const isEditable = field !== null && !field.matches('[readonly], [disabled]');
  const canCopy = hasSelection(field);
  const canUndo = isEditable && isPossible('undo', field);
  const canRedo = isEditable && isPossible('redo', field);
  const entry = (isOffered: boolean, label: string, role: EditingRole): MenuEntry[] =>
    isOffered ? [{ label, onClick: () => send('edit', role) }] : [];
  const changes = [
    ...entry(canUndo, i18n('editMenuUndo'), 'undo'),
    ...entry(canRedo, i18n('editMenuRedo'), 'redo'),
  ];
  const others = [
    ...entry(isEditable && canCopy, i18n('editMenuCut'), 'cut'),
    ...entry(canCopy, i18n('editMenuCopy'), 'copy'),
    ...entry(isEditable, i18n('editMenuPaste'), 'paste'),
    ...entry(isEditable, i18n('editMenuSelectAll'), 'selectAll'),
  ];
  return joinGroups(changes, others);
}

/** With a line between them. */
const joinGroups = (above: readonly MenuEntry[], below: readonly MenuEntry[]): MenuEntry[] => [
  ...above,
  ...below.map((it, index) =>
    index === 0 && above.length > 0 ? { ...it, startsGroup: true } : it,
  ),
];

/** An editor with a history of its own tells by `data-can-undo` and `data-can-redo`. */
function isPossible(command: 'undo' | 'redo', field: Element): boolean {
  const told = field.getAttribute(`data-can-${command}`);
  return told === null ? document.queryCommandEnabled(command) : told === 'true';
}

/** What a password field holds stays there. */
function hasSelection(field: Element | null): boolean {
  return field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.type !== 'password' && field.selectionStart !== field.selectionEnd
    : getSelection()?.isCollapsed === false;
}
