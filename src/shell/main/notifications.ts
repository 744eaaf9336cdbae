/** Shows notifications by the desktop's own service, under our name. Nothing of them is written to disk on the way. */
import type { MessageBus } from 'dbus-native';
import type { NotificationContent, NotificationPicture } from '../notification';
import { callService, onSignal } from './session-bus';
import type { MessageHandlers } from './shell';

export interface Notifications {
  /** Gives a number to close it by, or null where the desktop shows none. */
  show(content: NotificationContent, onClick?: () => void): Promise<number | null>;
  close(id: number): Promise<void>;
  closeAll(): Promise<void>;
}

const SERVICE = {
  service: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};

/** The name of the action that a click on the notification itself stands for. */
const CLICK = 'default';

/** The service decides how long it shows. */
const NO_TIMEOUT = -1;

export function createNotifications(
  getSessionBus: () => Promise<MessageBus | undefined>,
): Notifications {
  /** What shows, each with what a click does. */
  const shown = new Map<number, () => void>();
  let listening: Promise<MessageBus | undefined> | undefined;

  async function listen(): Promise<MessageBus | undefined> {
    const bus = await getSessionBus();
    if (bus) {
      await onSignal(bus, SERVICE, 'ActionInvoked', (id: number, action: string) => {
        if (action === CLICK) {
          shown.get(id)?.();
        }
      });
      await onSignal(bus, SERVICE, 'NotificationClosed', (id: number) => shown.delete(id));
    }
    return bus;
  }

  async function close(id: number): Promise<void> {
    const bus = await listening;
    if (bus && shown.delete(id)) {
      await callService(bus, SERVICE, 'CloseNotification', 'u', [id]);
    }
  }

  return {
    async show(content, onClick = () => {}) {
      try {
        listening ??= listen();
        const bus = await listening;
        const id = bus ? await notify(bus, content) : null;
        if (id !== null) {
          shown.set(id, onClick);
        }
        return id;
      } catch (error) {
        console.warn('The desktop has no service for notifications:', error);
        return null;
      }
    },
    close,
    async closeAll() {
      await Promise.allSettled([...shown.keys()].map(close));
    },
  };
}

async function notify(
  bus: MessageBus,
  { title, body, picture, isSilent }: NotificationContent,
): Promise<number> {
  const capabilities = (await callService(bus, SERVICE, 'GetCapabilities')) as string[];
  const text = capabilities.includes('body-markup') ? escapeMarkup(body) : body;
  // The bus takes no text with a null in it, and others choose their names and words.
  const [summary, details] = [title, text].map(part => part.replaceAll('\0', ''));
  const hints = {
    category: ['s', 'im.received'],
    'desktop-entry': ['s', 'mivra'],
    ...(picture && { 'image-data': ['(iiibiiay)', describePicture(picture)] }),
    ...(isSilent
      ? { 'suppress-sound': ['b', true] }
      : { 'sound-name': ['s', 'message-new-instant'] }),
  };
  const args = ['Mivra', 0, '', summary, details, [CLICK, ''], Object.entries(hints), NO_TIMEOUT];
  return (await callService(bus, SERVICE, 'Notify', 'susssasa{sv}i', args)) as number;
}

/** Those of the windows. */
export function answerNotificationMessages(
  messages: MessageHandlers,
  notifications: Notifications,
): void {
  messages.onRequest('showNotification', async (window, content) => {
    const id = await notifications.show(content, () => {
      if (id !== null) {
        window.push('notificationClicked', id);
      }
    });
    return id;
  });
  messages.onSend('closeNotification', (_window, id) => notifications.close(id));
}

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '"': '&quot;',
  "'": '&apos;',
  '<': '&lt;',
  '>': '&gt;',
};

const escapeMarkup = (text: string) => text.replace(/[&"'<>]/g, sign => ENTITIES[sign] ?? sign);

const describePicture = ({ width, height, pixels }: NotificationPicture) => [
  width,
  height,
  width * 4,
  true,
  8,
  4,
  Buffer.from(pixels),
];
