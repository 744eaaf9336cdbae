/**
 * Messages as a room's server keeps them: not encrypted, but signed by their sender. Whatever the signature does not
 * prove is dropped before anybody sees it.
 */
import { log } from '../../core/log';
import { PubKey } from '../../core/pubkey';
import { callUtilsWorker } from '../../core/worker/bridge';
import type { SignedData } from '../../core/worker/jobs';
import { BlockedNumberController } from '../conversations/blocked-contacts';
import type { UnsignedRoomMessage } from '../sending/surroundings';

/** A message whose signature holds. */
export interface OpenGroupMessageV2 extends UnsignedRoomMessage {
  readonly serverId: number;
}

/** As it travels. Servers may send anything. */
interface MessageJson {
  readonly server_id?: unknown;
  readonly public_key?: unknown;
  readonly timestamp?: unknown;
  readonly data?: unknown;
  readonly signature?: unknown;
}

type SignedMessage = OpenGroupMessageV2 & { readonly signature: string };

/** The messages of one room that hold, in the server's order, without those of people whom we blocked. */
export async function parseMessages(
  entries: readonly MessageJson[],
): Promise<readonly OpenGroupMessageV2[]> {
  const signed = entries.map(readMessage).filter(message => message !== undefined);
  if (signed.length === 0) {
    return [];
  }
  const isVerified = await verify(signed);
  return signed
    .filter(message => isVerified(message) && !BlockedNumberController.isBlocked(message.sender))
    .sort((one, other) => one.serverId - other.serverId);
}

function readMessage(entry: MessageJson): SignedMessage | undefined {
  const { server_id: serverId, public_key: id, timestamp: sentTimestamp, data, signature } = entry;
  // One account has one id, however it is written.
  const sender = typeof id === 'string' ? id.toLowerCase() : '';
  const isWhole =
    isPositive(serverId) &&
    isPositive(sentTimestamp) &&
    PubKey.isAccountId(sender) &&
    typeof data === 'string' &&
    typeof signature === 'string';
  if (!isWhole) {
    log.warn('invalid Social group message received');
    return undefined;
  }
  return { serverId, sender, sentTimestamp, base64EncodedData: data, signature };
}

export const isPositive = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) > 0;

/** The worker answers with the data that holds, so no two messages with the same data may share a job. */
async function verify(
  messages: readonly SignedMessage[],
): Promise<(message: SignedMessage) => boolean> {
  const start = Date.now();
  const jobs: SignedMessage[][] = [];
  const repeats = new Map<string, number>();
  for (const message of messages) {
    const repeat = repeats.get(message.base64EncodedData) ?? 0;
    repeats.set(message.base64EncodedData, repeat + 1);
    jobs[repeat] ??= [];
    jobs[repeat].push(message);
  }
  const verified = new Set<SignedMessage>();
  await Promise.all(
    jobs.map(async job => {
      const valid = new Set(await callUtilsWorker('verifyAllSignatures', job.map(toSignedData)));
      for (const message of job) {
        if (valid.has(message.base64EncodedData)) {
          verified.add(message);
        }
      }
    }),
  );
  log.info(`[perf] verifyAllSignatures took ${Date.now() - start}ms.`);
  return message => verified.has(message);
}

const toSignedData = ({ sender, signature, base64EncodedData }: SignedMessage): SignedData => ({
  sender: sender.slice(2),
  base64EncodedSignature: signature,
  base64EncodedData,
});
