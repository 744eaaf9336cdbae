/** What notifications tell, and whether one hears them. */
import { styled } from 'styled-components';
import { isAudioNotificationSupported } from '../../core/operating-system';
import { type NotificationSetting, settings } from '../../data/settings';
import { notificationContent, notificationSound } from '../../messaging/actions/setting-rows';
import { Notifications } from '../../messaging/desktop-notifications';
import { useSetting } from '../../state/use-setting';
import { Choices } from '../kit/Choices';
import { PageButton } from './PageButton';
import { Toggle } from './SettingRows';

const CHOICES = [
  { value: 'message', label: 'nameAndMessage' },
  { value: 'name', label: 'nameOnly' },
  { value: 'count', label: 'noNameOrMessage' },
] as const satisfies readonly { value: NotificationSetting; label: string }[];

export function MivraNotificationGroupSettings() {
  const mode = useSetting(settings.notifications);
  const chosen = CHOICES.find(({ value }) => value === mode);

  function preview() {
    const now = Date.now();
    Notifications.addPreviewNotification({
      conversationId: `preview-notification-${now}`,
      message: i18n(chosen?.label ?? 'messageBody'),
      title: i18n('notificationPreview'),
      isExpiringMessage: false,
      messageSentAt: now,
    });
  }

  return (
    <>
      <Toggle {...notificationContent} />
      {mode !== 'off' && (
        <>
          <Card>
            <Choices
              label={i18n('notificationSettingsDialog')}
              items={CHOICES.map(({ value, label }) => ({ value, label: i18n(label) }))}
              chosen={mode}
              onChoose={value => settings.notifications.set(value as NotificationSetting)}
            />
          </Card>
          {isAudioNotificationSupported() && (
            <>
              <Toggle {...notificationSound} />
              <PageButton text={i18n('notificationPreview')} onClick={preview} />
            </>
          )}
        </>
      )}
    </>
  );
}

const Card = styled.div`
  background: var(--color-settings-right-pane-option);
  border-radius: 16px;
  padding: 6px 0;
`;
