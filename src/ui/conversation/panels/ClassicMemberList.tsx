/** Who is in a secret group. */
import type { useRemoval } from '../../dialogs/use-removal';
import { MEMBER_ROW_HEIGHT } from '../../kit/MemberChoice';
import { MemberListItem } from '../../kit/MemberListItem';
import { VirtualRows } from '../../kit/VirtualRows';

interface Props {
  readonly removal: ReturnType<typeof useRemoval>;
  /** Members can be marked, to be removed. */
  readonly removeMem: boolean;
}

export function ClassicMemberList({
  removal: { members, isAdmin, removed, toggle },
  removeMem,
}: Props) {
  return (
    <VirtualRows
      rows={members.map(id => ({ id, height: MEMBER_ROW_HEIGHT }))}
      aria-label={i18n('groupMembers')}
    >
      {({ id }, tabIndex) => (
        <MemberListItem
          pubkey={id}
          isAdmin={isAdmin(id)}
          onlyList={!removeMem}
          removeMem={removeMem}
          isSelected={!removed.includes(id)}
          onSelect={toggle}
          onUnselect={toggle}
          tabIndex={tabIndex}
        />
      )}
    </VirtualRows>
  );
}
