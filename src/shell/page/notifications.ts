/** Notifications of a window: the desktop's own service shows them, else the browser. */
import type { NotificationContent, NotificationPicture } from '../notification';
import { onPush, request, send } from './connection';

interface Options extends Omit<NotificationContent, 'picture'> {
  readonly iconUrl?: string;
  readonly onClick: () => void;
}

export interface ShownNotification {
  close(): void;
}

const PICTURE_SIZE = 96;

/** What a click on each of them does. */
const onClicks = new Map<number, () => void>();

export function showNotification(options: Options): ShownNotification {
  const showing = show(options);
  return { close: () => showing.then(close => close()) };
}

/** Gives what closes it. */
async function show({ iconUrl, onClick, ...content }: Options): Promise<() => void> {
  onPush('notificationClicked', id => onClicks.get(id)?.());
  const picture = iconUrl ? await readPicture(iconUrl).catch(() => undefined) : undefined;
  const id = await request('showNotification', { ...content, picture });
  if (id === null) {
    const { title, body, isSilent } = content;
    const notification = new Notification(title, { body, icon: iconUrl, silent: isSilent });
    notification.onclick = onClick;
    return () => notification.close();
  }
  onClicks.set(id, onClick);
  return () => {
    onClicks.delete(id);
    send('closeNotification', id);
  };
}

/** As small as it is shown, cut to a square. */
async function readPicture(url: string): Promise<NotificationPicture> {
  const response = await fetch(url);
  const bitmap = await createImageBitmap(await response.blob());
  const side = Math.min(bitmap.width, bitmap.height);
  const canvas = new OffscreenCanvas(PICTURE_SIZE, PICTURE_SIZE);
  const context = canvas.getContext('2d');
  if (!context) {
    throw new Error('The browser draws no pictures');
  }
  context.drawImage(
    bitmap,
    (bitmap.width - side) / 2,
    (bitmap.height - side) / 2,
    side,
    side,
    0,
    0,
    PICTURE_SIZE,
    PICTURE_SIZE,
  );
  bitmap.close();
  const { data } = context.getImageData(0, 0, PICTURE_SIZE, PICTURE_SIZE);
  return { width: PICTURE_SIZE, height: PICTURE_SIZE, pixels: new Uint8Array(data.buffer) };
}
