/** What stands at the end of a conversation's name: how it notifies, and what waits there unread. */
import { styled } from 'styled-components';
import { openAtUnreadMention } from '../../messaging/actions/open-mention';
import {
  type ConversationModelProps,
  describeNotificationSetting,
} from '../../state/conversation-props';
import { MivraIcon } from '../icons';
import { CountPill, shortenCount } from '../kit/CountPill';
import { onPress } from '../kit/press';
import { tooltip } from '../kit/TooltipHost';

interface Props {
  readonly conversation: ConversationModelProps;
  readonly unreadCount: number | undefined;
  /** Whether icons tell that it is pinned, and how it notifies. */
  readonly hasIcons: boolean;
  readonly tabIndex: 0 | -1 | undefined;
}

const NOTIFICATION_ICONS = { all: undefined, disabled: 'mute', mentions_only: 'bell' } as const;

export function ListItemBadges({ conversation, unreadCount = 0, hasIcons, tabIndex }: Props) {
  const { id, isPinned, currentNotificationSetting = 'all', mentionedUs } = conversation;
  const notificationIcon = hasIcons && NOTIFICATION_ICONS[currentNotificationSetting];
  return (
    <>
      {notificationIcon && (
        <Muted role="img" aria-label={describeNotificationSetting(currentNotificationSetting)}>
          <MivraIcon iconType={notificationIcon} iconSize="medium" />
        </Muted>
      )}
      {unreadCount > 0 && mentionedUs && (
        <MentionPill
          type="button"
          tabIndex={tabIndex}
          {...tooltip('Open to latest mention')}
          aria-label="Open to latest mention"
          {...onPress(() => openAtUnreadMention(id))}
        >
          @
        </MentionPill>
      )}
      {unreadCount > 0 && <CountPill>{shortenCount(unreadCount)}</CountPill>}
      {hasIcons && isPinned && (
        <Pin>
          <MivraIcon iconType="pin" iconSize={14} />
        </Pin>
      )}
    </>
  );
}

const Muted = styled.span`
  color: var(--color-text-subtle);
  flex: none;
`;

const MentionPill = styled.button`
  background: var(--color-accent);
  border: 0;
  border-radius: 10px;
  color: var(--color-body-bg);
  cursor: pointer;
  flex: none;
  font-size: 12px;
  font-weight: 600;
  line-height: 20px;
  padding: 0 6px;
`;

const Pin = styled.span`
  background: var(--color-conversation-list);
  border-radius: 50%;
  color: var(--color-text-subtle);
  padding: 3px;
  position: absolute;
  inset-inline-end: -3px;
  top: -16px;
`;
