/** The entries of the application menu on each operating system. */
import type { MenuCommand, MenuRole, MenuTemplate, MenuTemplateItem } from '../menu';

export interface MenuOptions {
  /** As Node.js names it. */
  readonly platform: string;
  readonly showDebugLog: () => void;
  /** Networks may lack either page. */
  readonly openReleaseNotes: (() => void) | undefined;
  readonly openSupportPage: (() => void) | undefined;
  readonly showAbout: () => void;
  readonly showWindow: () => void;
}

const separator = { type: 'separator' } as const;

export function createTemplate(
  options: MenuOptions,
  messages: Readonly<Record<string, string>>,
): MenuTemplate[] {
  if (typeof options.platform !== 'string') {
    throw new TypeError('`options.platform` must be a string');
  }
  const isMacOS = options.platform === 'darwin';
  const text = (key: string) => messages[key] ?? '';
  const standard = (key: string, role: MenuRole, accelerator?: string): MenuTemplateItem => ({
    label: text(key),
    role,
    accelerator,
  });
  const own = (key: string, click: MenuCommand['click']) => ({ label: text(key), click });

  const about = own('about', options.showAbout);
  const quit = standard('appMenuQuit', 'quit');
  const file = { label: text('mainMenuFile'), items: [separator, quit] };
  const edit = {
    label: text('mainMenuEdit'),
    items: [
      standard('editMenuUndo', 'undo'),
      standard('editMenuRedo', 'redo'),
      separator,
      standard('editMenuCut', 'cut'),
      standard('editMenuCopy', 'copy'),
      standard('editMenuPaste', 'paste'),
      standard('delete', 'delete'),
      standard('editMenuSelectAll', 'selectAll'),
    ],
  };
  const view = {
    label: text('mainMenuView'),
    items: [
      standard('viewMenuResetZoom', 'resetZoom'),
      standard('viewMenuZoomIn', 'zoomIn', isMacOS ? 'Command+=' : 'Control+Plus'),
      standard('viewMenuZoomOut', 'zoomOut'),
      separator,
      standard('viewMenuToggleFullScreen', 'toggleFullScreen'),
      separator,
      own('debugLog', options.showDebugLog),
      separator,
      standard('viewMenuToggleDevTools', 'toggleDevTools'),
    ],
  };
  const links = [
    own('goToReleaseNotes', options.openReleaseNotes),
    separator,
    own('goToSupportPage', options.openSupportPage),
  ];

  if (!isMacOS) {
    return [
      file,
      edit,
      view,
      { label: text('mainMenuWindow'), items: [standard('windowMenuMinimize', 'minimize')] },
      { label: text('mainMenuHelp'), items: [...links, separator, about] },
    ];
  }
  return [
    {
      label: text('mivraMessenger'),
      items: [
        about,
        separator,
        separator,
        standard('appMenuHide', 'hide'),
        standard('appMenuHideOthers', 'hideOthers'),
        standard('appMenuUnhide', 'unhide'),
        separator,
        quit,
      ],
    },
    edit,
    view,
    {
      label: text('mainMenuWindow'),
      items: [
        standard('windowMenuClose', 'close', 'Command+W'),
        standard('windowMenuMinimize', 'minimize', 'Command+M'),
        standard('windowMenuZoom', 'zoom'),
        own('show', options.showWindow),
      ],
    },
    { label: text('mainMenuHelp'), items: links },
  ];
}
