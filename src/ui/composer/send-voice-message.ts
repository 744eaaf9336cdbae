/** Sends a recording as a message without words. */
import { MAX_ATTACHMENT_FILESIZE_BYTES } from '../../core/constants';
import { log } from '../../core/log';
import { stageFiles } from '../../messaging/actions/stage-files';
import { AUDIO_MP3 } from '../../messaging/attachments/kinds';
import { getFileAndStoreLocally } from '../../messaging/attachments/outgoing-files';
import { getConversationLookup } from '../../state/conversations';
import { mayWriteIn } from '../../state/may-write-in';
import type { MivraStore } from '../../state/store';
import { getOutgoingQuote } from '../../state/timeline';
import { ToastUtils } from '../../state/toasts';
import type { SendMessage } from './send-draft';

const FILE_NAME = 'mivra-audio-message';

/** Those that are still being stored: whoever comes back to the conversation meanwhile still finds them there. */
const beingSent = new WeakSet<Blob>();

/** Gives whether it is on its way; the user hears why not. */
export async function sendVoiceMessage(
  { getState }: Pick<MivraStore, 'getState'>,
  conversationKey: string,
  blob: Blob,
  send: SendMessage,
): Promise<boolean> {
  const quote = getOutgoingQuote(getState());
  const conversation = getConversationLookup(getState())[conversationKey];
  if (blob.size > MAX_ATTACHMENT_FILESIZE_BYTES) {
    ToastUtils.pushFileSizeErrorAsByte(MAX_ATTACHMENT_FILESIZE_BYTES);
    return false;
  }
  if (beingSent.has(blob) || !conversation || !mayWriteIn(conversation)) {
    return false;
  }
  beingSent.add(blob);
  const file = new File([blob], FILE_NAME, { type: AUDIO_MP3 });
  try {
    const attachment = await getFileAndStoreLocally({
      file,
      contentType: AUDIO_MP3,
      fileName: FILE_NAME,
      isVoiceMessage: true,
    });
    send(conversationKey, { body: '', attachments: [attachment], quote }, sending => {
      // One that could not be kept comes back among the files.
      sending.catch(() => stageFiles(conversationKey, [file]));
    });
    return true;
  } catch (error) {
    log.error('A voice message could not be sent:', error);
    ToastUtils.pushLoadAttachmentFailure((error as Error).message);
    return false;
  } finally {
    beingSent.delete(blob);
  }
}
