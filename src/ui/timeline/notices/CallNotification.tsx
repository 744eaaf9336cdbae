/** There was a call. */
import type { PropsForCallNotification } from '../../../state/message-props';

export function CallNotification(_props: PropsForCallNotification): React.ReactNode {
  throw new Error('not built yet');
}
