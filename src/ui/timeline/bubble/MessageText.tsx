/** The text of a message, or what is said in its place. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import type { StoreState } from '../../../state/store';
import { getMessageTextProps, isMessageSelectionMode } from '../../../state/timeline';
import { MivraIcon } from '../../icons';
import { MessageBody } from '../../kit/message-body/MessageBody';
import { FontSizeChanger } from '../font-size';

const BASE_SIZE = 14;

export function MessageText({ messageId }: { readonly messageId: string }) {
  const message = useSelector((state: StoreState) => getMessageTextProps(state, messageId));
  const isSelecting = useSelector(isMessageSelectionMode);
  if (!message) {
    return null;
  }
  const { isDeleted, direction, status, conversationType } = message;
  const hasFailed = direction === 'incoming' && status === 'error';
  const text = isDeleted
    ? i18n('messageDeletedPlaceholder')
    : hasFailed
      ? i18n('incomingError')
      : message.text;
  return (
    text && (
      <Place
        dir="auto"
        className={isDeleted ? 'deleted' : hasFailed ? 'failed' : undefined}
        style={{ fontSize: FontSizeChanger(BASE_SIZE) }}
      >
        {isDeleted && <MivraIcon iconType="delete" iconSize="small" />}
        <MessageBody
          text={text}
          isGroup={conversationType === 'group'}
          disableLinks={isSelecting}
        />
      </Place>
    )
  );
}

const Place = styled.div`
  &.failed {
    color: var(--red-word);
  }

  /* Keeps the last line clear of the time, or gives the time a line of its own. */
  > .text-selectable::after {
    content: '';
    display: inline-block;
    width: 62px;
  }
  /* There the last line begins where the time stands. */
  > .text-selectable:dir(rtl)::after {
    display: block;
    height: 14px;
  }

  &.deleted {
    align-items: center;
    display: flex;
    gap: 6px;
  }
`;
