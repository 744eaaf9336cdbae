/** Whom the creator of a secret group is about to remove. Who joins meanwhile stays. */
import { useConversationPropsById } from '../../state/hooks';
import { ToastUtils } from '../../state/toasts';
import { useSet } from '../../state/view-hooks';

export function useRemoval(groupId: string) {
  const group = useConversationPropsById(groupId);
  const { members = [], groupAdmins = [], weAreAdmin = false } = group ?? {};
  const { uniqueValues: removed, addTo, removeFrom, empty } = useSet();
  const isAdmin = (id: string) => groupAdmins.includes(id);

  function toggle(id: string) {
    if (!weAreAdmin) {
      ToastUtils.pushOnlyAdminCanRemove();
    } else if (isAdmin(id)) {
      ToastUtils.pushCannotRemoveCreatorFromGroup();
    } else if (members.includes(id)) {
      (removed.includes(id) ? removeFrom : addTo)(id);
    }
  }

  return {
    /** The admins come first. */
    members: [...members.filter(isAdmin), ...members.filter(id => !isAdmin(id))],
    isAdmin,
    removed,
    toggle,
    /** Nobody is to go any more. */
    empty,
  };
}
