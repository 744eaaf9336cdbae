/** Conversations one below the other. */
import { useMemo } from 'react';
import { useSelector } from 'react-redux';
import { getSelectedConversationKey } from '../../state/conversations';
import { VirtualRows } from '../kit/VirtualRows';
import { CONVERSATION_ROW_HEIGHT, ConversationListItem } from './ConversationListItem';

interface Props {
  /** The same list until it changes. */
  readonly ids: readonly string[];
  readonly 'aria-label': string;
}

export function ConversationList({ ids, 'aria-label': label }: Props) {
  const openId = useSelector(getSelectedConversationKey);
  const rows = useMemo(() => ids.map(id => ({ id, height: CONVERSATION_ROW_HEIGHT })), [ids]);
  return (
    <VirtualRows rows={rows} startId={openId} aria-label={label}>
      {({ id }, tabIndex) => <ConversationListItem conversationId={id} tabIndex={tabIndex} />}
    </VirtualRows>
  );
}
