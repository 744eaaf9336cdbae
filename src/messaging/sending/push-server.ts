/** Wakes a recipient who is not polling: asks the push server to hand on the envelope that was just stored. */
import { fromUInt8ArrayToBase64 } from '../../core/encoding';
import { log } from '../../core/log';
import { sendViaOnionToNonSnode } from '../../network/server-requests';
import { sendingSurroundings } from './surroundings';

/** Completes in every case: a message that is stored is sent, whether anybody is woken or not. */
async function notifyPnServer(wrappedEnvelope: Uint8Array, sentTo: string): Promise<void> {
  try {
    const { url, publicKey } = sendingSurroundings.get().pushServer;
    const reply = await sendViaOnionToNonSnode(publicKey, new URL('/notify', url), {
      method: 'post',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ data: fromUInt8ArrayToBase64(wrappedEnvelope), send_to: sentTo }),
    });
    // This server has its status in `status`, unlike the others.
    if (reply?.result.status !== 200) {
      log.warn(`The push server did not take a notification: status ${reply?.result.status}`);
    }
  } catch (error) {
    log.warn('The push server could not be asked:', error);
  }
}

export const PnServer = { notifyPnServer };
