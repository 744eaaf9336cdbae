/** The timer of disappearing messages was set or switched off. */
import { missingCaseError } from '../../../core/missing-case-error';
import type { PropsForTimerNotification } from '../../../state/message-props';
import { ReadableMessage } from '../ReadableMessage';
import { NotificationBubble } from './NotificationBubble';

export function TimerNotification(props: PropsForTimerNotification) {
  const { messageId, receivedAt, isUnread } = props;
  const text = describeChange(props);
  if (!text) {
    throw new Error('textToRender invalid key used TimerNotification');
  }
  return (
    <ReadableMessage messageId={messageId} receivedAt={receivedAt} isUnread={isUnread}>
      <NotificationBubble iconType="stopwatch" notificationText={text} />
    </ReadableMessage>
  );
}

function describeChange(props: PropsForTimerNotification): string {
  const { type, disabled, timespan, profileName, pubkey } = props;
  const contact = profileName || pubkey;
  switch (type) {
    case 'fromOther':
      return disabled
        ? i18n('disabledDisappearingMessages', contact)
        : i18n('theyChangedTheTimer', [contact, timespan]);
    case 'fromMe':
      return disabled
        ? i18n('youDisabledDisappearingMessages')
        : i18n('youChangedTheTimer', timespan);
    case 'fromSync':
      return disabled ? i18n('disappearingMessagesDisabled') : i18n('timerSetOnSync', timespan);
    default:
      throw missingCaseError(type);
  }
}
