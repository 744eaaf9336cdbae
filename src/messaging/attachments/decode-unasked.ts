/**
 * Files of others are decoded before the user has asked for them, and some are made to do harm. So they take turns here: none
 * adds to the memory that another one needs, and one that ends the program is known at the next start.
 */
import { DURATION } from '../../core/constants';
import { toHex } from '../../core/encoding';
import { TaskTimedOutError } from '../../core/errors';
import { oneAfterAnother, timeout } from '../../core/promises';
import { Storage } from '../../data/item-store';

/** The digests of contents that did harm, and the one that is being decoded: it may be the next. */
const ITEM_ID = 'harmfulContents';
const MOST_REMEMBERED = 100;
const PATIENCE_MS = 30 * DURATION.SECONDS;

const inTurn = oneAfterAnother();
/** As the item is once the present content has turned out to be harmless. */
let knownBefore: readonly string[] | undefined;
let isEnding = false;

/** Fails for a content that ended the program or took too long before, whichever way it came then. */
export function decodeUnasked<Result>(
  content: Blob,
  decode: () => Promise<Result>,
): Promise<Result> {
  return inTurn(async () => {
    if (isEnding) {
      return new Promise<never>(() => {});
    }
    const digest = await getDigest(content);
    const known = readKnown();
    if (known.includes(digest)) {
      throw new Error('A file is not decoded again: it ended the program, or took too long');
    }
    await Storage.put(ITEM_ID, [...known, digest].slice(-MOST_REMEMBERED));
    knownBefore = known;
    try {
      return await timeout(decode(), PATIENCE_MS);
    } catch (error) {
      if (error instanceof TaskTimedOutError) {
        knownBefore = undefined;
      }
      throw error;
    } finally {
      await excuseCurrent();
    }
  });
}

/**
 * The user asks for a content that was refused: from here on it is decoded again, until it does harm once more. Gives false for
 * any other one.
 */
export async function forgive(content: Blob): Promise<boolean> {
  const digest = await getDigest(content);
  const forgiven = `${digest} forgiven`;
  // Whoever saves another file need not wait for those that are being decoded.
  if (!readKnown().includes(digest) || readKnown().includes(forgiven)) {
    return false;
  }
  await inTurn(() =>
    Storage.put(
      ITEM_ID,
      readKnown().map(it => (it === digest ? forgiven : it)),
    ),
  );
  return true;
}

const readKnown = () => Storage.get<readonly string[]>(ITEM_ID, []);

const getDigest = async (content: Blob) =>
  toHex(await crypto.subtle.digest('SHA-256', await content.arrayBuffer()));

async function excuseCurrent(): Promise<void> {
  if (knownBefore) {
    await Storage.put(ITEM_ID, knownBefore);
    knownBefore = undefined;
  }
}

/** The user ends the program, and no content does. What was not decoded comes again at the next start. */
export async function endDecoding(): Promise<void> {
  isEnding = true;
  await excuseCurrent();
}
