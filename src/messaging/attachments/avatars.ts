/** The pictures of contacts and groups. */
import { log } from '../../core/log';
import type { Source } from '../../core/turns';
import { pickFile } from '../../shell/page/file-dialogs';
import { ToastUtils } from '../../state/toasts';
import { downloadAttachment } from './download';
import { IMAGE_UNKNOWN } from './kinds';
import { processNewAttachment } from './new-attachment';
import { autoScaleForAvatar, autoScaleForIncomingAvatar } from './scaling';

/** As it lies on the file server: encrypted with its owner's profile key. */
export async function downloadAvatar(url: string): Promise<Uint8Array> {
  const { data } = await downloadAttachment({ url, isRaw: true });
  return data;
}

/** Gives the path of the scaled picture, which is a file of ours from then on. */
export async function storeAvatar(picture: Uint8Array, source?: Source): Promise<string> {
  const { blob } = await autoScaleForIncomingAvatar(picture, source);
  const data = new Uint8Array(await blob.arrayBuffer());
  const { path = '' } = await processNewAttachment({ data, contentType: IMAGE_UNKNOWN }, source);
  return path;
}

/** Gives the object URL of the scaled picture. Nothing comes of a picture that cannot be used: the user hears why. */
export async function pickFileForAvatar(): Promise<string | undefined> {
  const file = await pickFile('.png, .gif, .jpeg, .jpg');
  if (!file) {
    return undefined;
  }
  try {
    const { blob } = await autoScaleForAvatar({ contentType: file.type, blob: file });
    return URL.createObjectURL(blob);
  } catch (error) {
    log.error('A picture cannot be an avatar:', error);
    const title = 'An error happened while picking/resizing the image';
    ToastUtils.pushToastError('pickFileForAvatar', title, (error as Error).message);
    return undefined;
  }
}
