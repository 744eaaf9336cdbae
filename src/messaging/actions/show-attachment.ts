/** What a click on a file does that shows neither a picture nor a player. */
import { allowOnlyOneAtATime } from '../../core/promises';
import { forgive } from '../attachments/darkroom/harmful-contents';
import { processNewAttachment } from '../attachments/new-attachment';
import { deleteFilesOf, loadAttachmentData } from '../attachments/stored-files';
import { getMessageById } from '../conversations/load-messages';
import { getSourceOf } from '../conversations/whose-turn';
import { replaceFile } from '../receiving/files-of-message';
import { saveOrFetchAttachment } from './save-attachment';

/** Saves the file, or fetches it while it is missing. One that was not decoded because it may do harm is tried again first. */
export const showOrSaveAttachment = (
  message: Parameters<typeof saveOrFetchAttachment>[0],
  index: number,
  /** Hears when it is tried again, and when that is over: it may take half a minute. */
  showTrial: (isUnderWay: boolean) => void,
): Promise<void> =>
  allowOnlyOneAtATime(`showOrSaveAttachment ${message.messageId} ${index}`, async () => {
    if (!(await tryAgain(message.messageId, index, showTrial))) {
      await saveOrFetchAttachment(message, index);
    }
  });

/** As if the file had just come: whatever shows it asks for it anew. */
async function tryAgain(
  messageId: string,
  index: number,
  showTrial: (isUnderWay: boolean) => void,
): Promise<boolean> {
  const message = await getMessageById(messageId);
  const refused = message?.get('attachments')?.[index];
  // Whoever saves a lost one hears of it.
  const file = refused?.path && (await loadAttachmentData(refused).catch(() => undefined));
  if (!message || !file || !(await forgive(new Blob([file.data as BlobPart])))) {
    return false;
  }
  showTrial(true);
  try {
    const anew = await processNewAttachment(
      file,
      getSourceOf(message.get('conversationId'), message.getSource()),
    );
    const isPlaced = await message.change(() =>
      message.set(replaceFile(message.attributes, { type: 'attachment', index }, anew)),
    );
    await deleteFilesOf(isPlaced ? refused : anew);
  } finally {
    showTrial(false);
  }
  return true;
}
