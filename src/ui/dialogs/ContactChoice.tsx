/** The contacts who could come into a group, to be ticked. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getPrivateContactsPubkeys } from '../../state/conversation-list';
import { useConversationPropsById } from '../../state/hooks';
import type { useSet } from '../../state/view-hooks';
import { MEMBER_ROW_HEIGHT, MemberChoice } from '../kit/MemberChoice';

interface Props {
  readonly groupId: string;
  readonly chosen: ReturnType<typeof useSet>;
}

export function ContactChoice({ groupId, chosen }: Props) {
  const { isPublic, members = [] } = useConversationPropsById(groupId) ?? {};
  const contacts = useSelector(getPrivateContactsPubkeys);
  // A room has no list of its members.
  const candidates = isPublic ? contacts : contacts.filter(id => !members.includes(id));
  if (candidates.length === 0) {
    return <None>{i18n('noContactsToAdd')}</None>;
  }
  return (
    <List style={{ height: candidates.length * MEMBER_ROW_HEIGHT }}>
      <MemberChoice ids={candidates} chosen={chosen} aria-label={i18n('inviteContacts')} />
    </List>
  );
}

/** Scrolls by itself where its place, a column, is lower than all contacts. */
const List = styled.div`
  display: flex;
  flex-direction: column;
  min-height: 0;
`;

const None = styled.p`
  color: var(--color-text-subtle);
  margin: 10px 14px;
  text-align: center;
`;
