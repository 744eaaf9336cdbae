/** Accounts to tick, however many. Takes the height that its parent leaves it. */
import { useMemo } from 'react';
import type { useSet } from '../../state/view-hooks';
import { MemberListItem } from './MemberListItem';
import { VirtualRows } from './VirtualRows';

export const MEMBER_ROW_HEIGHT = 74;

interface Props {
  readonly ids: readonly string[];
  readonly chosen: Pick<ReturnType<typeof useSet>, 'uniqueValues' | 'addTo' | 'removeFrom'>;
  /** Each account's id stands under its name. */
  readonly withIds?: boolean;
  readonly 'aria-label'?: string;
}

export function MemberChoice({ ids, chosen, withIds, 'aria-label': label }: Props) {
  const rows = useMemo(() => ids.map(id => ({ id, height: MEMBER_ROW_HEIGHT })), [ids]);
  return (
    <VirtualRows rows={rows} aria-label={label}>
      {({ id }, tabIndex) => (
        <MemberListItem
          pubkey={id}
          isSelected={chosen.uniqueValues.includes(id)}
          onSelect={chosen.addTo}
          onUnselect={chosen.removeFrom}
          withId={withIds}
          tabIndex={tabIndex}
        />
      )}
    </VirtualRows>
  );
}
