/** Gives the windows the application menu, and does what is chosen there. */
import type { DrawnMenu, EditingRole, MenuRole, MenuTemplate, MenuTemplateItem } from '../menu';
import { type BrowserAppWindow, EDITING_KEYS } from './app-window';
import type { MessageHandlers } from './shell';

interface RoleAction {
  readonly accelerator?: string;
  /** Nothing where the operating system does it by itself. */
  readonly run?: (window: BrowserAppWindow) => unknown;
}

const ROLES: Readonly<Record<Exclude<MenuRole, EditingRole | 'quit'>, RoleAction>> = {
  resetZoom: { accelerator: 'Control+0', run: window => window.push('zoom', 0) },
  zoomIn: { run: window => window.push('zoom', 1) },
  zoomOut: { accelerator: 'Control+-', run: window => window.push('zoom', -1) },
  toggleFullScreen: { accelerator: 'F11', run: window => window.toggleFullScreen() },
  toggleDevTools: { accelerator: 'Control+Shift+I', run: window => window.toggleDevTools() },
  minimize: { accelerator: 'Control+M', run: window => window.hide() },
  close: { run: window => window.close() },
  hide: {},
  hideOthers: {},
  unhide: {},
  zoom: {},
};

export function answerMenuMessages(
  messages: MessageHandlers,
  template: readonly MenuTemplate[],
  quit: () => void,
): void {
  const actions = new Map<string, RoleAction['run']>();

  const actionOf = (role: MenuRole): RoleAction => {
    if (role === 'quit') {
      return { accelerator: 'Control+Q', run: quit };
    }
    return isEditing(role)
      ? { accelerator: EDITING_KEYS[role], run: window => window.edit(role) }
      : ROLES[role];
  };
  const draw = (item: MenuTemplateItem, id: string): DrawnMenu['items'][number] => {
    if ('type' in item) {
      return item;
    }
    const { label, accelerator } = item;
    const action = 'click' in item ? { run: item.click } : actionOf(item.role);
    actions.set(id, action.run);
    return {
      id,
      label,
      accelerator: accelerator ?? onThisSystem(action.accelerator),
      isDisabled: !action.run,
      isNative: 'role' in item && (isEditing(item.role) || item.role === 'toggleDevTools'),
    };
  };
  const menus = template.map(
    ({ label, items }, menu): DrawnMenu => ({
      label,
      items: items.map((item, index) => draw(item, `${menu}.${index}`)),
    }),
  );

  messages.onRequest('getMenu', () => menus);
  messages.onSend('runMenuItem', (window, id) => actions.get(id)?.(window as BrowserAppWindow));
  messages.onSend('edit', (window, role) => (window as BrowserAppWindow).edit(role));
}

const onThisSystem = (accelerator: string | undefined) =>
  process.platform === 'darwin' ? accelerator?.replace('Control', 'Command') : accelerator;

const isEditing = (role: MenuRole): role is EditingRole => role in EDITING_KEYS;
