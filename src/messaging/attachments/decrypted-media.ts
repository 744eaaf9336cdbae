/**
 * Files as the screens can show them. Each is decrypted once, and lies behind an object URL until nobody has asked for it
 * for a while.
 */
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { getAttachmentPath, readAttachmentData } from './local-files';

interface DecryptedMediaEntry {
  /** The object URL. */
  readonly decrypted: string;
  lastAccessTimestamp: number;
  /** An avatar. */
  readonly forceRetain: boolean;
  /** In bytes. */
  readonly size: number;
  /** What the content type begins with, as "image". */
  readonly kind: string;
}

/** Thumbnails are smaller. In bytes. */
const LARGE = 500_000;
/** Of a kind: whoever leafs through a gallery would soon have all of it in memory. In bytes. */
const MOST_OF_LARGE = 20_000_000;
/** Who was given a URL right before has loaded it by then. */
const LOADING_TIME = 10 * DURATION.SECONDS;

/** Both by the file's absolute path. */
const urlToDecryptedBlobMap = new Map<string, DecryptedMediaEntry>();
const urlToDecryptingPromise = new Map<string, Promise<string>>();

/** What is no file of ours comes back as it is, and so does one that does not decrypt. */
export async function getDecryptedMediaUrl(
  url: string,
  contentType: string,
  isAvatar = false,
): Promise<string> {
  if (!url || url.startsWith('blob:') || !url.startsWith(getAttachmentPath())) {
    return url;
  }
  const entry = urlToDecryptedBlobMap.get(url);
  if (entry) {
    entry.lastAccessTimestamp = Date.now();
    return entry.decrypted;
  }
  const underWay = urlToDecryptingPromise.get(url);
  if (underWay) {
    return underWay;
  }
  const decrypting = decryptFile(url, contentType, isAvatar).finally(() =>
    urlToDecryptingPromise.delete(url),
  );
  urlToDecryptingPromise.set(url, decrypting);
  return decrypting;
}

/** Never begins to decrypt: gives nothing for a file that is not decrypted yet. */
export function getAlreadyDecryptedMediaUrl(url: string): string | null {
  if (!url || url.startsWith('blob:')) {
    return url || null;
  }
  const isOurs = url.startsWith(getAttachmentPath());
  return (isOurs && urlToDecryptedBlobMap.get(url)?.decrypted) || null;
}

/** Fails for a file that is missing or damaged. */
export async function getDecryptedBlob(url: string, contentType: string): Promise<Blob> {
  const decrypted = await getDecryptedMediaUrl(url, contentType);
  if (!decrypted.startsWith('blob:')) {
    throw new Error('A file cannot be decrypted');
  }
  const response = await fetch(decrypted);
  return response.blob();
}

export function cleanUpOldDecryptedMedias(): void {
  const now = Date.now();
  const counts = { cleaned: 0, kept: 0, keptAsAvatars: 0 };
  log.info('Starting cleaning of medias blobs...');
  for (const [url, { decrypted, lastAccessTimestamp, forceRetain }] of urlToDecryptedBlobMap) {
    const idleMs = now - lastAccessTimestamp;
    if (forceRetain && idleMs > 7 * DURATION.DAYS) {
      // The machine slept, and the lists still show their avatars.
      counts.keptAsAvatars += 1;
    } else if (idleMs > DURATION.HOURS) {
      URL.revokeObjectURL(decrypted);
      urlToDecryptedBlobMap.delete(url);
      counts.cleaned += 1;
    } else {
      counts.kept += 1;
    }
  }
  log.info(`Clean medias blobs: cleaned/kept/keptAsAvatars: ${Object.values(counts).join(':')}`);
}

/**
 * All but the latest, however large that one is. A film that plays is the latest of its kind, and could not go on without its
 * URL. A recording plays on while others are looked at, so none is forgotten.
 */
function forgetLargeOnes(kind: string): void {
  let kept = 0;
  for (const [url, { decrypted, size, ...entry }] of [...urlToDecryptedBlobMap].reverse()) {
    if (entry.kind === kind && size > LARGE) {
      if (kept > MOST_OF_LARGE) {
        urlToDecryptedBlobMap.delete(url);
        setTimeout(() => URL.revokeObjectURL(decrypted), LOADING_TIME);
      }
      kept += size;
    }
  }
}

async function decryptFile(url: string, contentType: string, isAvatar: boolean): Promise<string> {
  log.info('about to read and decrypt file :', url);
  try {
    const content = await readAttachmentData(url.slice(getAttachmentPath().length));
    if (content.length > 0) {
      const blob = new Blob([content as BlobPart], { type: contentType });
      const decrypted = URL.createObjectURL(blob);
      const [kind = ''] = contentType.split('/');
      urlToDecryptedBlobMap.set(url, {
        decrypted,
        lastAccessTimestamp: Date.now(),
        forceRetain: isAvatar,
        size: content.length,
        kind,
      });
      if (kind === 'image' || kind === 'video') {
        forgetLargeOnes(kind);
      }
      return decrypted;
    }
    log.info('error decrypting file :', url);
  } catch (error) {
    log.warn('error decrypting file :', url, error);
  }
  return url;
}
