/** The server that keeps the encrypted files of chats and secret groups, and knows the latest release. */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { hasNetwork } from '../../core/page-globals';
import { allowOnlyOneAtATime, sleepFor } from '../../core/promises';
import { callUtilsWorker } from '../../core/worker/bridge';
import { spare } from '../../core/worker/transfer';
import type { OnionReply } from '../../network/onion-requests';
import { sendViaOnionToNonSnode } from '../../network/server-requests';
import { attachmentsSurroundings, type RemoteFile } from './surroundings';

const FILES_ENDPOINT = 'files';
const RELEASE_ENDPOINT = 'mivra_version?platform=desktop';

const FIRST_PAUSE_MS = DURATION.SECONDS;
const LONGEST_PAUSE_MS = 10 * DURATION.SECONDS;

/** Takes the bytes over. Gives nothing when the server did not take the file. */
export async function uploadFileToFsV2(content: Uint8Array): Promise<RemoteFile | undefined> {
  if (content.length === 0) {
    return undefined;
  }
  const file = await callUtilsWorker('arrayBufferToStringBase64', spare(content));
  // Base64 needs no escapes, and the search for them would take its time.
  const fileId = await ask(FILES_ENDPOINT, 'POST', `{"file":"${file}"}`);
  return fileId ? { fileId, fileUrl: `${getFilesUrl()}${fileId}` } : undefined;
}

/** Takes an id, or a file's whole URL. Gives nothing when the server does not have the file. */
export async function downloadFileFromFSv2(
  fileIdOrCompleteUrl: string,
): Promise<Uint8Array | undefined> {
  if (!fileIdOrCompleteUrl) {
    log.warn('Empty url to download for file v2');
    return undefined;
  }
  const filesUrl = getFilesUrl();
  const fileId = fileIdOrCompleteUrl.startsWith(filesUrl)
    ? fileIdOrCompleteUrl.slice(filesUrl.length)
    : fileIdOrCompleteUrl;
  const file = await ask(`${FILES_ENDPOINT}/${fileId}`);
  return file ? callUtilsWorker('fromBase64ToArrayBuffer', file) : undefined;
}

export const getLatestDesktopReleaseFileToFsV2 = () => ask(RELEASE_ENDPOINT);

/**
 * Completes once the server answers a small question, in whatever way. Tells whether that took more than one. All who wait
 * ask together.
 */
export const waitForFileServer = (): Promise<boolean> =>
  allowOnlyOneAtATime('waitForFileServer', async () => {
    let pauseMs: number = FIRST_PAUSE_MS;
    while (!(hasNetwork() && (await request(RELEASE_ENDPOINT, { isOnce: true })))) {
      await sleepFor(pauseMs);
      pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS);
    }
    return pauseMs > FIRST_PAUSE_MS;
  });

const getFilesUrl = () => `${attachmentsSurroundings.get().fileServer.url}/${FILES_ENDPOINT}/`;

/** Gives the reply's result, or nothing when there is none. */
async function ask(endpoint: string, method?: string, body?: string): Promise<string | undefined> {
  if (!hasNetwork()) {
    throw new Error('Network is not available');
  }
  const { status_code: status, result } = (await request(endpoint, { method, body })) ?? {};
  return status === 200 && result ? String(result) : undefined;
}

/** Gives nothing when no reply came. */
async function request(
  endpoint: string,
  { isOnce, ...options }: { method?: string; body?: string; isOnce?: boolean },
): Promise<OnionReply | undefined> {
  const { url, publicKey } = attachmentsSurroundings.get().fileServer;
  const target = new URL(`${url}/${endpoint}`);
  const reply = await sendViaOnionToNonSnode(publicKey, target, options, { noJson: true, isOnce });
  return reply?.result;
}
