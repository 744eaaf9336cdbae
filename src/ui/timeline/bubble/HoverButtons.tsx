/** What hangs beside a bubble while the pointer is over its message: reactions, and the menu. */
import type { MouseEvent } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getIsTypingEnabled } from '../../../state/conversation-list';
import type { StoreState } from '../../../state/store';
import {
  getMessageContentWithStatusesSelectorProps,
  getMessageStatusProps,
  isMessageSelectionMode,
} from '../../../state/timeline';
import { MivraIcon } from '../../icons';
import { RecentReacts } from '../reactions/RecentReacts';
import { HoverButton } from './HoverButton';

interface Props {
  readonly messageId: string;
  /** The menu is open. The buttons stay where they are, and so does the focus. */
  readonly isHidden: boolean;
  readonly onHandleContextMenu: (event: MouseEvent<HTMLElement>) => void;
  /** The bar with the latest reactions is open. */
  readonly recentEmoji: boolean;
  readonly setRecentEmoji: (isOpen: boolean) => void;
  readonly hide: () => void;
}

export function HoverButtons({ messageId, isHidden, onHandleContextMenu, ...reactions }: Props) {
  const isIncoming = useSelector(
    (state: StoreState) => getMessageStatusProps(state, messageId)?.direction === 'incoming',
  );
  const canReact = useSelector((state: StoreState) => takesReactions(state, messageId));
  return (
    <Place className={isIncoming ? 'incoming' : 'outgoing'} style={{ opacity: isHidden ? 0 : 1 }}>
      {canReact && (
        <RecentReacts
          messageId={messageId}
          isIncoming={isIncoming}
          isOpen={reactions.recentEmoji}
          setIsOpen={reactions.setRecentEmoji}
          onDone={reactions.hide}
        />
      )}
      <HoverButton type="button" aria-label={i18n('messageOptions')} onClick={onHandleContextMenu}>
        <MivraIcon iconType="filledThreeDots" iconSize={20} />
      </HoverButton>
    </Place>
  );
}

function takesReactions(state: StoreState, messageId: string): boolean {
  const { status } = getMessageStatusProps(state, messageId) ?? {};
  const message = getMessageContentWithStatusesSelectorProps(state, messageId);
  return Boolean(
    message &&
      !message.isDeleted &&
      !message.isPublic &&
      (!message.hasAttachments || message.isTrustedForAttachmentDownload) &&
      status !== 'sending' &&
      status !== 'error' &&
      getIsTypingEnabled(state) &&
      !isMessageSelectionMode(state),
  );
}

/** Outside the part of the row that the bubble may take, so that nothing moves when they come. */
const Place = styled.div`
  display: flex;
  gap: 4px;
  position: absolute;
  top: calc(50% - 18px);

  &.incoming {
    left: 100%;
  }
  &.outgoing {
    flex-direction: row-reverse;
    right: calc(100% + 4px);
  }
`;
