/** The stages that draw a message text hand what isn't theirs to the next one through a text renderer. */
import type { ReactNode } from 'react';

export interface RenderedText {
  readonly text: string;
  /** Tells siblings apart. */
  readonly key?: string | number;
  /** Mentions are shown as names only in groups. */
  readonly isGroup?: boolean;
  /** The one-line preview in a list of conversations. */
  readonly isConvoListItem?: boolean;
}

export type TextRenderer = (props: RenderedText) => ReactNode;

/** Without any markup. */
export const renderTextDefault: TextRenderer = ({ text }) => text;
