/** The frame of a message's row: its menu, its check box, and what shows while the pointer is over it. */
import { type FocusEvent, type MouseEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { toggleSelectedMessageId } from '../../state/conversations';
import type { StoreState } from '../../state/store';
import {
  type getGenericReadableMessageSelectorProps,
  getIsMessageSelected,
  isMessageSelectionMode,
} from '../../state/timeline';
import { showContextMenu } from '../kit/ContextMenu';
import { contentKinds } from './bubble/content-kinds';
import { HoverButtons } from './bubble/HoverButtons';
import { MessageContentWithStatuses } from './bubble/MessageContentWithStatuses';
import { MessageContextMenu } from './bubble/MessageContextMenu';
import type { MessageProps } from './Message';
import { ReadableMessage } from './ReadableMessage';
import { SelectionBox } from './SelectionBox';
import { useIsExpired } from './use-is-expired';

type Props = MessageProps & {
  readonly message: NonNullable<ReturnType<typeof getGenericReadableMessageSelectorProps>>;
};

export function GenericReadableMessage({ message, ...props }: Props) {
  const { messageId, isDetailView } = props;
  const { isExpired } = useIsExpired(messageId, message);
  const isSelecting = useSelector(isMessageSelectionMode);
  const isSelected = useSelector((state: StoreState) => getIsMessageSelected(state, messageId));
  const dispatch = useDispatch();
  const hover = useHover();
  const [menu, setMenu] = useState<{ readonly attachmentIndex: number }>();
  if (isExpired) {
    return null;
  }

  const contextMenuId = `ctx-menu-message-${messageId}`;
  const hasMenu = !isSelecting && !isDetailView && !message.isKickedFromGroup;
  function handleContextMenu(event: MouseEvent<HTMLElement>) {
    if (hasMenu) {
      // The menu must be there to be shown.
      flushSync(() => setMenu({ attachmentIndex: findAttachment(event) }));
      showContextMenu(contextMenuId, event);
    }
  }
  function toggleSelection(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    dispatch(toggleSelectedMessageId(messageId));
  }
  const classes = [
    message.direction,
    message.lastMessageOfSeries && 'last',
    isSelecting && 'selecting',
    (isSelected || menu) && 'highlighted',
  ];
  return (
    <>
      <Row
        messageId={messageId}
        receivedAt={message.receivedAt}
        isUnread={Boolean(message.isUnread)}
        className={classes.filter(Boolean).join(' ')}
        onContextMenu={handleContextMenu}
        onClickCapture={isSelecting ? toggleSelection : undefined}
        {...hover.listeners}
      >
        {isSelecting && <SelectionBox isSelected={isSelected} />}
        <MessageContentWithStatuses
          messageId={messageId}
          isDetailView={isDetailView}
          expirationLength={message.expirationLength}
          expirationTimestamp={message.expirationTimestamp}
          cardDesignTag={drawCard(props)}
        >
          {hasMenu && hover.recentEmojiBtnVisible && (
            <HoverButtons
              messageId={messageId}
              isHidden={menu !== undefined}
              onHandleContextMenu={handleContextMenu}
              {...hover}
            />
          )}
        </MessageContentWithStatuses>
      </Row>
      {menu && (
        <MessageContextMenu
          {...menu}
          messageId={messageId}
          contextMenuId={contextMenuId}
          acceptUrl={'acceptUrl' in props ? props.acceptUrl : undefined}
          txnId={'txnId' in props ? props.txnId : undefined}
          onClose={() => setMenu(undefined)}
        />
      )}
    </>
  );
}

/** Pictures of a message tell which one they are. */
function findAttachment({ target }: MouseEvent): number {
  const tile = (target as Element).closest<HTMLElement>('[data-attachmentindex]');
  return Number(tile?.dataset.attachmentindex ?? 0);
}

/** Whether the user is at the row, by pointer or by keyboard, and has opened the bar with the latest reactions. */
function useHover() {
  const [recentEmojiBtnVisible, setRecentEmojiBtnVisible] = useState(false);
  const [recentEmoji, setRecentEmoji] = useState(false);
  const hide = () => {
    setRecentEmojiBtnVisible(false);
    setRecentEmoji(false);
  };
  const listeners = {
    onMouseOver: () => setRecentEmojiBtnVisible(true),
    onMouseLeave: hide,
    onFocus: ({ target }: FocusEvent) => {
      if (target.matches(':focus-visible')) {
        setRecentEmojiBtnVisible(true);
      }
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      if (!currentTarget.contains(relatedTarget)) {
        hide();
      }
    },
  };
  return { recentEmojiBtnVisible, recentEmoji, setRecentEmoji, hide, listeners };
}

/** Nothing for an ordinary message, and for a kind that has no card yet. */
function drawCard(props: MessageProps): ReactNode {
  const { invitation: Invitation, payment: Payment, sharedContact: Contact } = contentKinds;
  if ('serverName' in props) {
    return Invitation && <Invitation {...props} />;
  }
  if ('amount' in props) {
    return Payment && <Payment {...props} />;
  }
  return 'address' in props && Contact ? <Contact {...props} /> : undefined;
}

const Row = styled(ReadableMessage)`
  align-items: center;
  display: flex;
  gap: 12px;
  padding-bottom: 4px;

  &.last {
    padding-bottom: 16px;
  }

  &.selecting {
    cursor: pointer;

    /* Clicks are for the row alone. */
    > * {
      pointer-events: none;
    }
  }
  &.selecting.outgoing {
    flex-direction: row-reverse;
  }

  &.highlighted::before {
    background: var(--color-chat-multi-select-bg);
    content: '';
    inset: 0 -20px;
    position: absolute;
  }
`;
