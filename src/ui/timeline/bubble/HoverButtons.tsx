/** What hangs beside a bubble while the pointer is over its message: reactions, and the menu. */
import type { MouseEvent } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getIsTypingEnabled } from '../../../state/conversation-list';
import type { StoreState } from '../../../state/store';
import type { MessageRow } from '../../../state/timeline';
import { MivraIcon } from '../../icons';
import { hasReactions } from '../reactions/MessageReactions';
import { RecentReacts } from '../reactions/RecentReacts';
import { HoverButton } from './HoverButton';

interface Props {
  readonly message: MessageRow;
  /** The menu is open. The buttons stay where they are, and so does the focus. */
  readonly isHidden: boolean;
  readonly onHandleContextMenu: (event: MouseEvent<HTMLElement>) => void;
  /** The bar with the latest reactions is open. */
  readonly recentEmoji: boolean;
  readonly setRecentEmoji: (isOpen: boolean) => void;
  /** The user has chosen a reaction. */
  readonly onDone: () => void;
  /** The user wants to choose from all emoji. */
  readonly onShowAll: (button: Element) => void;
}

export function HoverButtons({ message, isHidden, onHandleContextMenu, ...reactions }: Props) {
  const isIncoming = message.direction === 'incoming';
  const isOpen = useSelector(
    (state: StoreState) => getIsTypingEnabled(state) && hasReactions(state),
  );
  return (
    <Place className={message.direction} style={{ opacity: isHidden ? 0 : 1 }}>
      {isOpen && takesReactions(message) && (
        <RecentReacts
          messageId={message.id}
          isIncoming={isIncoming}
          isOpen={reactions.recentEmoji}
          setIsOpen={reactions.setRecentEmoji}
          onDone={reactions.onDone}
          onShowAll={reactions.onShowAll}
        />
      )}
      <HoverButton
        type="button"
        aria-label={i18n('messageOptions')}
        // The open bar lies over it.
        onFocus={() => reactions.setRecentEmoji(false)}
        onClick={onHandleContextMenu}
      >
        <MivraIcon iconType="filledThreeDots" iconSize={20} />
      </HoverButton>
    </Place>
  );
}

const takesReactions = (message: MessageRow) =>
  !message.isDeleted &&
  (!message.attachments?.length || message.isTrustedForAttachmentDownload) &&
  message.status !== 'sending' &&
  message.status !== 'error';

/** Outside the part of the row that the bubble may take, so that nothing moves when they come. */
const Place = styled.div`
  display: flex;
  gap: 4px;
  position: absolute;
  top: calc(50% - 18px);

  &.incoming {
    inset-inline-start: 100%;
  }
  &.outgoing {
    flex-direction: row-reverse;
    inset-inline-end: calc(100% + 4px);
  }
`;
