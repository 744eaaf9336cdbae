/** The pictures of contacts and groups. */
import { downloadAttachment } from './download';
import { IMAGE_UNKNOWN } from './kinds';
import { processNewAttachment } from './new-attachment';
import { autoScaleForIncomingAvatar } from './scaling';

/** As it lies on the file server: encrypted with its owner's profile key. */
export async function downloadAvatar(url: string): Promise<Uint8Array> {
  const { data } = await downloadAttachment({ url, isRaw: true });
  return data;
}

/** Gives the path of the scaled picture, which is a file of ours from then on. */
export async function storeAvatar(picture: Uint8Array): Promise<string> {
  const { blob } = await autoScaleForIncomingAvatar(picture);
  const { path = '' } = await processNewAttachment({
    data: new Uint8Array(await blob.arrayBuffer()),
    contentType: IMAGE_UNKNOWN,
  });
  return path;
}
