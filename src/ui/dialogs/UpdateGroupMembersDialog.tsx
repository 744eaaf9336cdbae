/** Shows who is in a secret group. Its creator removes members here. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { removeMembers } from '../../messaging/actions/secret-groups';
import { useConversationPropsById } from '../../state/hooks';
import { updateGroupMembersModal } from '../../state/modals';
import { ToastUtils } from '../../state/toasts';
import { useSet } from '../../state/view-hooks';
import { MemberListItem } from '../kit/MemberListItem';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from './use-enter';

export function UpdateGroupMembersDialog({ conversationId }: { readonly conversationId: string }) {
  const dispatch = useDispatch();
  const group = useConversationPropsById(conversationId);
  const { members = [], zombies = [], groupAdmins = [], weAreAdmin = false } = group ?? {};
  // Who joins while the dialog is open stays.
  const { uniqueValues: removed, addTo, removeFrom } = useSet();
  const close = () => dispatch(updateGroupMembersModal(null));

  function save() {
    if (weAreAdmin) {
      removeMembers(conversationId, removed);
    }
    close();
  }
  useEnter(save);

  function toggle(id: string) {
    if (!weAreAdmin) {
      ToastUtils.pushOnlyAdminCanRemove();
    } else if (groupAdmins.includes(id)) {
      ToastUtils.pushCannotRemoveCreatorFromGroup();
    } else if (members.includes(id)) {
      (removed.includes(id) ? removeFrom : addTo)(id);
    }
  }

  const isAdmin = (id: string) => groupAdmins.includes(id);
  const adminsFirst = [...members.filter(isAdmin), ...members.filter(id => !isAdmin(id))];
  return (
    <MivraWrapperModal
      title="Group Members"
      onClose={close}
      okButton={
        weAreAdmin
          ? { text: i18n('ok'), color: MivraButtonColor.Primary, onClickOkHandler: save }
          : { text: i18n('cancel'), onClickOkHandler: close }
      }
      cancelButton={{
        status: weAreAdmin,
        text: i18n('cancel'),
        onClickCancelHandler: close,
      }}
    >
      <List>
        {adminsFirst.map(id => (
          <MemberListItem
            key={id}
            pubkey={id}
            isAdmin={isAdmin(id)}
            isSelected={weAreAdmin && !removed.includes(id)}
            onSelect={toggle}
            onUnselect={toggle}
          />
        ))}
        {members.length === 0 && i18n('noMembersInThisGroup')}
        {weAreAdmin && zombies.length > 0 && <p>{i18n('removeResidueMembers')}</p>}
        {zombies.map(id => (
          <MemberListItem
            key={id}
            pubkey={id}
            isZombie
            isSelected={weAreAdmin}
            onSelect={toggle}
            onUnselect={toggle}
          />
        ))}
      </List>
    </MivraWrapperModal>
  );
}

const List = styled.div`
  display: grid;
  gap: 4px;
  grid-template-columns: minmax(0, 1fr);
  width: min(420px, 75cqw);

  p {
    color: var(--color-text-subtle);
    margin: 10px 14px 0;
  }
`;
