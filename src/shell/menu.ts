/** The application menu: one template for all that show it. */

/** What happens in the field that has the focus, or with the selected text. */
export type EditingRole = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll';

/** What the shell does by itself, as on any desktop. */
export type MenuRole =
  | EditingRole
  | 'quit'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'toggleFullScreen'
  | 'toggleDevTools'
  | 'minimize'
  | 'close'
  // Of macOS, which does them itself.
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'zoom';

export interface MenuSeparator {
  readonly type: 'separator';
}

export type MenuTemplateItem =
  | MenuSeparator
  | { readonly label: string; readonly role: MenuRole; readonly accelerator?: string }
  | MenuCommand;

/** Without anything to do it can't be chosen. */
export interface MenuCommand {
  readonly label: string;
  readonly click: (() => void) | undefined;
  readonly accelerator?: string;
}

/** In labels "&" stands before the access key. */
export interface MenuTemplate {
  readonly label: string;
  readonly items: readonly MenuTemplateItem[];
}

/** What a window draws. It sends the id of the chosen item. */
export interface DrawnMenu {
  readonly label: string;
  readonly items: readonly (MenuSeparator | DrawnMenuItem)[];
}

export interface DrawnMenuItem {
  readonly id: string;
  readonly label: string;
  /** As "Control+Shift+I". */
  readonly accelerator?: string;
  readonly isDisabled: boolean;
  /** The browser itself obeys the accelerator. */
  readonly isNative: boolean;
}
