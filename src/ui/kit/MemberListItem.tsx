/** One account in a list of members, contacts or mentions. */
import { styled } from 'styled-components';
import { PubKey } from '../../core/pubkey';
import { useConversationUsernameOrShorten, useConversationVynHolder } from '../../state/hooks';
import { MivraIcon } from '../icons';
import { CheckBoxTickIcon } from '../icons/pictures/CheckBoxTickIcon';
import { Avatar, AvatarSize } from './Avatar';
import { keepId, oneLine } from './Text';

interface Props {
  readonly pubkey: string;
  /** Without it the row only shows who it is: there is no box to tick. */
  readonly onToggle?: (pubkey: string) => void;
  readonly isTicked?: boolean;
  /** "Admin" stands in the place of the tick box. */
  readonly isAdmin?: boolean;
  /** A member that left the closed group and still counts. */
  readonly isZombie?: boolean;
  readonly isCompact?: boolean;
  /** The account's id stands under its name. */
  readonly withId?: boolean;
  readonly tabIndex?: 0 | -1;
}

export function MemberListItem({
  pubkey,
  onToggle,
  isTicked = false,
  isAdmin,
  isZombie,
  isCompact,
  withId,
  tabIndex,
}: Props) {
  const name = shortenIdAsName(useConversationUsernameOrShorten(pubkey));
  const isHolder = useConversationVynHolder(pubkey);
  const classes = [isTicked && 'ticked', isZombie && 'zombie', isCompact && 'compact'];
  const className = classes.filter(Boolean).join(' ');
  const content = (
    <>
      <Avatar
        size={isCompact ? AvatarSize.XS : AvatarSize.M}
        pubkey={pubkey}
        isVynHolder={isHolder}
      />
      <Names>
        <b dir="auto" style={keepId(name)}>
          {name}
        </b>
        {withId && <code>{pubkey}</code>}
      </Names>
      {isAdmin && <Admin>Admin</Admin>}
      {!isAdmin && onToggle && (isTicked ? <CheckBoxTickIcon iconSize={26} /> : <EmptyBox />)}
    </>
  );
  return onToggle ? (
    <MemberRow
      type="button"
      role="checkbox"
      className={className}
      tabIndex={tabIndex}
      aria-checked={isTicked}
      onClick={() => onToggle(pubkey)}
    >
      {content}
    </MemberRow>
  ) : (
    <MemberRow as="div" className={className}>
      {content}
    </MemberRow>
  );
}

const EmptyBox = () => (
  <MivraIcon iconType="checkBox" iconSize={26} fillRule="evenodd" clipRule="evenodd" />
);

/** An id may stand as a name. */
const shortenIdAsName = (name = '') =>
  name.length === PubKey.PUBKEY_LEN ? `(${name.slice(0, 2)}...${name.slice(-8)})` : name;

export const MemberRow = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 16px;
  color: var(--color-text);
  display: flex;
  flex: none;
  gap: 12px;
  height: 70px;
  min-width: 0;
  padding: 0 14px;
  text-align: start;
  transition: background-color var(--default-duration);
  width: 100%;

  &:is(button) {
    cursor: pointer;

    &:hover {
      background: var(--color-conversation-item-selected);
    }
    &:focus-visible {
      outline-offset: -2px;
    }
  }
  &.ticked {
    background: var(--color-conversation-item-selected);
  }
  &.zombie {
    /* About half; with less, the name cannot be read. */
    opacity: 0.55;
  }
  &.compact {
    height: 40px;
  }
`;

const Admin = styled.span`
  color: var(--color-text-subtle);
  font-size: 13px;
`;

/** A name, and the id under it. */
export const Names = styled.span`
  display: grid;
  flex: 1;
  min-width: 0;

  > * {
    ${oneLine}
  }
  > b {
    font-size: 15px;
    font-weight: 500;
    text-transform: capitalize;
  }
  > code {
    color: var(--color-last-msg-txt);
    font: 12px / 1.5 var(--font-mono), monospace;
  }
`;
