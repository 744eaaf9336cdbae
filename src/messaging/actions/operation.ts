/**
 * Something that a user can do with a conversation, a message or the like. There is one record for each, and every menu
 * and button that offers it draws that record.
 */
import type { MivraIconType } from '../../state/look';

export interface Operation<Subject> {
  readonly getLabel: (subject: Subject) => string;
  readonly icon?: MivraIconType | ((subject: Subject) => MivraIconType);
  /** Of the label and the icon: green for what is welcome, red for what ends something. */
  readonly tone?: 'green' | 'red';
  readonly isOffered: (subject: Subject) => boolean;
  /** Absent where the user takes one of the choices instead. */
  readonly run?: (subject: Subject) => unknown;
  readonly getChoices?: (subject: Subject) => readonly Choice[];
}

export interface Choice {
  readonly label: string;
  /** Whether it holds now. Absent where the choices don't say. */
  readonly isChosen?: boolean;
  readonly run: () => unknown;
}
