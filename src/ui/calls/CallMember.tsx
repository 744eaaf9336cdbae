/** Stands for a side of the call whose camera is off. */
import { styled } from 'styled-components';
import { useConversationUsername, useConversationVynHolder } from '../../state/hooks';
import { Avatar, type AvatarSize } from '../kit/Avatar';

interface Props {
  readonly id: string;
  readonly size: AvatarSize;
  /** It lies on the picture of the other side. */
  readonly isCard?: boolean;
}

export function CallMember({ id, size, isCard }: Props) {
  return (
    <Member className={isCard ? 'card' : undefined}>
      <Avatar size={size} pubkey={id} isVynHolder={useConversationVynHolder(id)} />
      <span dir="auto">{useMemberName(id)}</span>
    </Member>
  );
}

export function useMemberName(id: string): string {
  return validateMemberName(useConversationUsername(id) ?? id, id);
}

/** Whoever has no name is called by both ends of the id. */
const validateMemberName = (name: string, id: string): string =>
  name === id ? `${id.slice(0, 2)}...${id.slice(-8)}` : name;

const Member = styled.div`
  align-items: center;
  box-sizing: content-box;
  display: flex;
  flex: 0 1 auto;
  flex-direction: column;
  font-size: 15px;
  font-weight: 500;
  gap: 12px;
  max-width: 200px;
  /* Where there is no room, a long name gives way to the pictures. */
  min-width: 130px;

  > span {
    max-width: 100%;
    overflow: hidden;
    text-overflow: ellipsis;
    white-space: nowrap;
  }

  &.card {
    background: var(--color-smModal-bg);
    border-radius: 16px;
    box-shadow: 0 8px 20px #0000004d;
    padding: 12px;
    position: absolute;
  }
`;
