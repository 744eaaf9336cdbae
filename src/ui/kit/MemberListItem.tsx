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
  readonly isSelected: boolean;
  readonly onSelect?: (pubkey: string) => void;
  readonly onUnselect?: (pubkey: string) => void;
  /** "Admin" stands in the place of the tick box. */
  readonly isAdmin?: boolean;
  /** A member that left the closed group and still counts. */
  readonly isZombie?: boolean;
  /** A compact row. */
  readonly disableBg?: boolean;
  /** Only shows: no tick box, no mark, no click. */
  readonly onlyList?: boolean;
  /** The account's id stands under its name. */
  readonly withId?: boolean;
  /** The tick marks those that are not selected. */
  readonly removeMem?: boolean;
  readonly tabIndex?: 0 | -1;
  readonly dataTestId?: string;
}

export function MemberListItem({
  pubkey,
  isSelected,
  onSelect,
  onUnselect,
  isAdmin,
  isZombie,
  disableBg,
  onlyList,
  withId,
  removeMem,
  tabIndex,
  dataTestId,
}: Props) {
  const name = shortenIdAsName(useConversationUsernameOrShorten(pubkey));
  const isHolder = useConversationVynHolder(pubkey);
  const isMarked = !onlyList && isSelected !== Boolean(removeMem);
  const classes = [isMarked && 'marked', isZombie && 'zombie', disableBg && 'compact'];
  const content = (
    <>
      <Avatar
        size={disableBg ? AvatarSize.XS : AvatarSize.M}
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
      {!isAdmin && !onlyList && (isMarked ? <CheckBoxTickIcon iconSize={26} /> : <EmptyBox />)}
    </>
  );
  const shared = {
    className: classes.filter(Boolean).join(' '),
    'data-testid': dataTestId,
  };
  return onlyList ? (
    <MemberRow {...shared} as="div">
      {content}
    </MemberRow>
  ) : (
    <MemberRow
      {...shared}
      type="button"
      role="checkbox"
      tabIndex={tabIndex}
      aria-checked={isMarked}
      onClick={() => (isSelected ? onUnselect : onSelect)?.(pubkey)}
    >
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
  &.marked {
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
