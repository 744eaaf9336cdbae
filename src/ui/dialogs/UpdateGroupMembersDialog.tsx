/** Shows who is in a secret group. Its creator removes members here. */
import { styled } from 'styled-components';
import { removeMembers } from '../../messaging/actions/secret-groups';
import { useConversationPropsById } from '../../state/hooks';
import type { Closable, OfConversation } from '../../state/modals';
import { MEMBER_ROW_HEIGHT } from '../kit/MemberChoice';
import { MemberListItem } from '../kit/MemberListItem';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';
import { VirtualRows } from '../kit/VirtualRows';
import { useRemoval } from './use-removal';

export function UpdateGroupMembersDialog({ conversationId, onClose }: OfConversation & Closable) {
  const group = useConversationPropsById(conversationId);
  const { zombies = [], weAreAdmin = false } = group ?? {};
  const { members, isAdmin, removed, toggle } = useRemoval(conversationId);

  function save() {
    if (weAreAdmin) {
      removeMembers(conversationId, removed);
    }
    onClose();
  }
  useEnter(save);

  const rows = [...members, ...zombies].map(id => ({ id, height: MEMBER_ROW_HEIGHT }));
  return (
    <MivraWrapperModal
      title={i18n('groupMembers')}
      onClose={onClose}
      okButton={
        weAreAdmin
          ? { text: i18n('ok'), color: MivraButtonColor.Primary, onClickOkHandler: save }
          : { text: i18n('cancel'), onClickOkHandler: onClose }
      }
      cancelButton={{
        status: weAreAdmin,
        text: i18n('cancel'),
        onClickCancelHandler: onClose,
      }}
    >
      <Place>
        <List style={{ height: rows.length * MEMBER_ROW_HEIGHT }}>
          <VirtualRows rows={rows} aria-label={i18n('groupMembers')}>
            {({ id }, tabIndex) => (
              <MemberListItem
                pubkey={id}
                isAdmin={isAdmin(id)}
                isZombie={zombies.includes(id)}
                isSelected={weAreAdmin && !removed.includes(id)}
                onSelect={toggle}
                onUnselect={toggle}
                tabIndex={tabIndex}
              />
            )}
          </VirtualRows>
        </List>
        {members.length === 0 && i18n('noMembersInThisGroup')}
        {weAreAdmin && zombies.length > 0 && <p>{i18n('removeResidueMembers')}</p>}
      </Place>
    </MivraWrapperModal>
  );
}

const Place = styled.div`
  display: flex;
  flex-direction: column;
  max-height: 55cqh;
  width: min(420px, 75cqw);

  p {
    color: var(--color-text-subtle);
    margin: 10px 14px 0;
  }
`;

/** Scrolls by itself where there is no room for all. */
const List = styled.div`
  display: flex;
  flex-direction: column;
  min-height: 0;
`;
