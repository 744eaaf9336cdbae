/** The timer of disappearing messages changed. */
import type { PropsForTimerNotification } from '../../../state/message-props';

export function TimerNotification(_props: PropsForTimerNotification): React.ReactNode {
  throw new Error('not built yet');
}
