/** What we call an account or a group, as plain text. */
import { useConversationUsernameOrShorten } from '../../state/hooks';
import { keepId } from './Text';

interface Props {
  readonly pubkey: string;
  /** Each goes before the name that the store has. */
  readonly name?: string | null;
  readonly profileName?: string | null;
  /** The id follows the name. */
  readonly shouldShowPubkey?: boolean;
}

export function ContactName({ pubkey, name, profileName, shouldShowPubkey }: Props) {
  const storedName = useConversationUsernameOrShorten(pubkey);
  const shownName = profileName || name || storedName;
  return (
    <span dir="auto" style={keepId(shownName)}>
      {shownName}
      {shownName && shouldShowPubkey && ' '}
      {shouldShowPubkey && <span style={keepId(pubkey)}>{pubkey}</span>}
    </span>
  );
}
