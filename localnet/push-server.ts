/** The push server. It has nobody to wake: it writes down whom it was asked to notify. */
import { base64In, parseRecord, Refusal, textIn } from './params';
import type { ServerAnswer } from './servers';

export interface Notification {
  readonly time: number;
  /** The id of an account or a closed group. */
  readonly sendTo: string;
  /** Base64 of the wrapped envelope. */
  readonly data: string;
}

const MOST_NOTIFICATIONS = 1000;

export function createPushServer(notifications: Notification[]): ServerAnswer {
  return ({ method, endpoint, headers, body }) => {
    if (method.toUpperCase() !== 'POST' || endpoint !== 'notify') {
      throw new Refusal(404, `nothing at ${method} ${endpoint}`);
    }
    if (headers['Content-Type'] !== 'application/json') {
      throw new Refusal(400, 'the request does not say that it is JSON');
    }
    const params = parseRecord(`${body}`);
    const sendTo = textIn(params, 'send_to');
    notifications.push({ time: Date.now(), sendTo, data: base64In(params, 'data') });
    notifications.splice(0, notifications.length - MOST_NOTIFICATIONS);
    return { status: 200 };
  };
}
