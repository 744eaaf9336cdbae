/** Operations as entries of a menu. */
import type { Operation } from '../../messaging/actions/operation';
import type { MenuEntry } from './ContextMenu';

const COLORS = { green: 'var(--green-word)', red: 'var(--red-word)' } as const;

/** Those that the subject has now. */
export const toMenuEntries = <Subject>(
  operations: readonly Operation<Subject>[],
  subject: Subject,
): MenuEntry[] =>
  operations
    .filter(({ isOffered }) => isOffered(subject))
    .map(({ getLabel, icon, tone, run, getChoices }) => ({
      label: getLabel(subject),
      icon: typeof icon === 'function' ? icon(subject) : icon,
      color: tone && COLORS[tone],
      onClick: () => run?.(subject),
      entries: getChoices?.(subject).map(choice => ({ ...choice, onClick: choice.run })),
    }));
