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
  if (signed.length < entries.length) {
    log.warn(`${entries.length - signed.length} invalid Social group messages received`);
  }
  return (await keepVerified(signed))
    .filter(({ sender }) => !BlockedNumberController.isBlocked(sender))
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
  return isWhole
    ? { serverId, sender, sentTimestamp, base64EncodedData: data, signature }
    : undefined;
}

export const isPositive = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) > 0;

/** The worker seals and opens whatever else comes and goes meanwhile. That shall not wait for thousands of signatures. */
const MOST_IN_JOB = 100;

async function keepVerified(messages: readonly SignedMessage[]): Promise<SignedMessage[]> {
  const verified: SignedMessage[] = [];
  // The worker answers with the data that holds, so no two messages with the same data may share a job.
  let job = new Map<string, SignedMessage>();
  const verify = async () => {
    const signed = [...job.values()];
    job = new Map();
    const valid = new Set(await callUtilsWorker('verifyAllSignatures', signed.map(toSignedData)));
    verified.push(...signed.filter(message => valid.has(message.base64EncodedData)));
  };
  for (const message of messages) {
    if (job.size === MOST_IN_JOB || job.has(message.base64EncodedData)) {
      await verify();
    }
    job.set(message.base64EncodedData, message);
  }
  if (job.size > 0) {
    await verify();
  }
  return verified;
}

const toSignedData = ({ sender, signature, base64EncodedData }: SignedMessage): SignedData => ({
  sender: sender.slice(2),
  base64EncodedSignature: signature,
  base64EncodedData,
});
