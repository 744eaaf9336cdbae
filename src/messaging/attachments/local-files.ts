/**
 * The files of this account on disk: each under a random name in the attachments folder, encrypted with the key that the
 * item store keeps. Records name them by their path below the folder.
 */
import { ATTACHMENTS_FOLDER } from '../../core/constants';
import { fromHexToArray, toHex } from '../../core/encoding';
import { callUtilsWorker } from '../../core/worker/bridge';
import { spare } from '../../core/worker/transfer';
import { ATTACHMENT_KEY_ITEM_ID } from '../../data/attachment-key';
import { Data } from '../../data/data';
import { request } from '../../shell/page/connection';

const NAME_LENGTH = 32;

let attachmentsPath: string | undefined;

/** Every other function here fails before this has run. */
export async function initializeAttachmentLogic(): Promise<void> {
  const userDataPath = await request('getUserDataPath');
  if (attachmentsPath) {
    throw new Error('attachmentsPath already initialized');
  }
  if (!userDataPath || userDataPath.length <= 10) {
    throw new Error('userDataPath cannot have length <= 10');
  }
  attachmentsPath = `${userDataPath}/${ATTACHMENTS_FOLDER}`;
}

export function getAttachmentPath(): string {
  if (!attachmentsPath) {
    throw new Error('attachment logic not initialized');
  }
  return attachmentsPath;
}

/** Gives the folder itself for an absent or an empty path. */
export function getAbsoluteAttachmentPath(relativePath = ''): string {
  const confined = confine(relativePath);
  return confined ? `${getAttachmentPath()}/${confined}` : getAttachmentPath();
}

/** Gives the relative path of the new file. */
export async function writeNewAttachmentData(content: Uint8Array): Promise<string> {
  const name = toHex(crypto.getRandomValues(new Uint8Array(NAME_LENGTH)));
  const relativePath = `${name.slice(0, 2)}/${name}`;
  getAttachmentPath();
  const key = await getKey('encryptAttachmentBuffer');
  const file = await callUtilsWorker('encryptAttachmentBufferNode', key, content);
  if (!file) {
    throw new Error('A file could not be encrypted, so it was not written');
  }
  await request(
    'writeUserFile',
    `${ATTACHMENTS_FOLDER}/${relativePath}`,
    file.encryptedBufferWithHeader,
  );
  return relativePath;
}

/** Gives nothing, as for an empty file, when the file does not decrypt. */
export async function readAttachmentData(relativePath: string): Promise<Uint8Array> {
  const file = await request('readUserFile', pathOfFile(relativePath));
  const key = await getKey('decryptAttachmentBuffer');
  return callUtilsWorker('decryptAttachmentBufferNode', key, spare(file));
}

/** Succeeds also when there is no such file. */
export async function deleteOnDisk(relativePath: string): Promise<void> {
  await request('deleteUserFile', pathOfFile(relativePath));
}

/** As the main process knows it. */
function pathOfFile(relativePath: string): string {
  getAttachmentPath();
  const confined = confine(relativePath);
  if (!confined) {
    throw new Error('Invalid relative path');
  }
  return `${ATTACHMENTS_FOLDER}/${confined}`;
}

/** No path leads out of the folder, and none that tries is followed part of its way. */
function confine(relativePath: string): string {
  const segments: string[] = [];
  // Records that were stored on Windows may have its separators.
  for (const segment of relativePath.split(/[\\/]/)) {
    if (segment === '..') {
      if (segments.pop() === undefined) {
        throw new Error('Invalid relative path');
      }
    } else if (segment && segment !== '.') {
      segments.push(segment);
    }
  }
  return segments.join('/');
}

/** Read anew each time: another account has another one. */
async function getKey(user: string): Promise<Uint8Array> {
  const key = (await Data.getItemById(ATTACHMENT_KEY_ITEM_ID))?.value;
  if (!key) {
    throw new TypeError(`'${user}' needs a key set in ${ATTACHMENT_KEY_ITEM_ID}`);
  }
  return fromHexToArray(String(key));
}
