/** Stands below the header while messages are selected, and deletes them. */
import { useEffect, useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import {
  deleteMessagesById,
  deleteMessagesByIdForEveryone,
} from '../../../messaging/actions/delete-messages';
import { getMessageById } from '../../../messaging/conversations/load-messages';
import { getSelectedConversationIsPublic } from '../../../state/conversation-list';
import { resetSelectedMessageIds } from '../../../state/conversations';
import { getSelectedMessageIds } from '../../../state/timeline';
import { MivraIconButton } from '../../icons';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../../kit/MivraButton';
import { isEscape } from '../../kit/use-window-key';

export function SelectionOverlay({ conversationKey }: { readonly conversationKey: string }) {
  const dispatch = useDispatch();
  const ids = useSelector(getSelectedMessageIds);
  const isPublic = useSelector(getSelectedConversationIsPublic);
  const canDeleteEveryone = useCanDeleteEveryone(ids, isPublic);
  return (
    <SelectionBar
      count={ids.length}
      onClose={() => dispatch(resetSelectedMessageIds())}
      onDelete={isPublic ? undefined : () => deleteMessagesById(ids, conversationKey)}
      onDeleteForEveryone={
        canDeleteEveryone ? () => deleteMessagesByIdForEveryone(ids, conversationKey) : undefined
      }
    />
  );
}

interface BarProps {
  readonly count: number;
  readonly onClose: () => void;
  /** Without what it does a button is absent. */
  readonly onDelete?: () => void;
  readonly onDeleteForEveryone?: () => void;
}

export function SelectionBar({ count, onClose, onDelete, onDeleteForEveryone }: BarProps) {
  return (
    <Bar onKeyDown={event => isEscape(event.nativeEvent) && onClose()}>
      <MivraIconButton
        iconType="xWithCircle"
        iconSize={24}
        aria-label={i18n('close')}
        onClick={onClose}
      />
      <span>
        <bdi>{count} Selected</bdi>
      </span>
      {onDelete && (
        <MivraButton
          buttonType={MivraButtonType.Medium}
          buttonColor={MivraButtonColor.Danger}
          text={i18n('deleteJustForMe')}
          onClick={onDelete}
        />
      )}
      {onDeleteForEveryone && (
        <MivraButton
          buttonType={MivraButtonType.Medium}
          buttonColor={MivraButtonColor.Red}
          text={i18n('deleteForEveryone')}
          onClick={onDeleteForEveryone}
        />
      )}
    </Bar>
  );
}

/** Our own messages only; in a room its server decides. No until it is known. */
function useCanDeleteEveryone(ids: readonly string[], isPublic: boolean): boolean {
  const [canDelete, setCanDelete] = useState(false);
  useEffect(() => {
    let isWanted = true;
    Promise.all(ids.map(getMessageById)).then(messages => {
      if (isWanted) {
        setCanDelete(isPublic || messages.every(message => message?.isOutgoing() ?? true));
      }
    });
    return () => {
      isWanted = false;
    };
  }, [ids, isPublic]);
  return canDelete;
}

const Bar = styled.div`
  align-items: center;
  background: var(--color-conversation-list);
  border-radius: 16px;
  display: flex;
  flex: none;
  /* Long texts take a second line. */
  flex-wrap: wrap;
  gap: 8px;
  justify-content: flex-end;
  margin: 0 16px;
  min-height: 60px;
  padding-block: 10px;
  padding-inline: 14px 10px;

  > span {
    flex: 1;
    white-space: nowrap;
  }
  > .medium {
    border-radius: 12px;
    font-size: 14px;
    height: 40px;
    min-width: 0;
    padding: 0 14px;
  }
`;
