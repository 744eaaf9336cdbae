/** Somebody accepted to talk. */
import type { PropsForMessageRequestResponse } from '../../../state/message-props';

export function MessageRequestResponse(_props: PropsForMessageRequestResponse): React.ReactNode {
  throw new Error('not built yet');
}
