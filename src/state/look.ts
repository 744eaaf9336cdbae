/** What code outside the screens says about looks, when it asks for a dialog or a toast. */

/** The role of a button. Each value is the class that gives the look. */
export enum MivraButtonColor {
  Primary = 'primary',
  Secondary = 'secondary',
  Danger = 'danger',
  Red = 'red',
  Success = 'success',
  Enable = 'enable',
  Green = 'green',
  White = 'white',
  Warning = 'warning',
  Disable = 'disable',
  None = '',
}

/** Pixels, or a name for them. */
export type IconSize = number | 'tiny' | 'small' | 'medium' | 'large' | 'huge' | 'huge2' | 'max';

/** Open, so that the room that draws the icons can add its registry. */
// biome-ignore lint/suspicious/noEmptyInterface: it is open for others to add to
export interface IconRegistry {}

export type MivraIconType = keyof IconRegistry;
