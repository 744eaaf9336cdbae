/** A group got another name or other members. */
import type { PropsForGroupUpdateMessage } from '../../../state/message-props';

export function GroupUpdateMessage(_props: PropsForGroupUpdateMessage): React.ReactNode {
  throw new Error('not built yet');
}
