/** A room in which somebody wrote a thousand texts before we came. */
import { fromBase64ToArray, fromHexToArray } from '../../../src/core/encoding';
import { removeMessagePadding } from '../../../src/core/padding';
import { sleepFor } from '../../../src/core/promises';
import { getOpenGroupV2ConversationId, parseOpenGroupV2 } from '../../../src/core/room-id';
import { OstrelService } from '../../../src/core/schema';
import { verifyXeddsa } from '../../../src/core/worker/xeddsa';
import { OpenGroupData } from '../../../src/data/open-groups';
import { getConversationController } from '../../../src/messaging/conversations/controller';
import { saveMessage } from '../../../src/messaging/conversations/save-messages';
import { getOpenGroupManager } from '../../../src/messaging/rooms/room-manager';
import { createPeer, writeRoomMessage } from '../../support/peer';

const COUNT = 1000;

type Entry = Awaited<ReturnType<typeof writeRoomMessage>>;

const peer = createPeer();
let entries: readonly Entry[] = [];
let lastTime = Date.now() - 1e9;
let roomId = '';

/** Messages of one sender and time would be the same one. */
export async function write(): Promise<readonly Entry[]> {
  const written: Entry[] = [];
  for (let number = 0; number < COUNT; number += 1) {
    lastTime += 1000;
    const text = `Text ${number} of some words, as people write them`;
    written.push(await writeRoomMessage(await peer, text, lastTime));
  }
  entries = written;
  return written;
}

/** Leaves the room before it, and asks for no messages yet. */
export async function join(address: string): Promise<void> {
  const room = parseOpenGroupV2(address);
  if (!room) {
    throw new Error(`${address} is no room`);
  }
  if (roomId) {
    await getConversationController().deleteContact(roomId);
  }
  await getOpenGroupManager().attemptConnectionV2OneAtATime(room);
  roomId = getOpenGroupV2ConversationId(room.serverUrl, room.roomId);
  while (!(await OpenGroupData.getV2OpenGroupRoom(roomId))?.lastFetchTimestamp) {
    await sleepFor(10);
  }
  getOpenGroupManager().stopPolling();
}

/** Until all of them are stored. */
export async function poll(): Promise<void> {
  await getOpenGroupManager().startPolling();
  while (!(await OpenGroupData.getV2OpenGroupRoom(roomId))?.lastMessageFetchedServerID) {
    await sleepFor(5);
  }
  getOpenGroupManager().stopPolling();
}

/** No member can do with less. */
export async function verifyAndSave(): Promise<void> {
  for (const { public_key: source, timestamp, data, signature } of entries) {
    const padded = fromBase64ToArray(data);
    if (
      !(await verifyXeddsa(fromHexToArray(source.slice(2)), padded, fromBase64ToArray(signature)))
    ) {
      throw new Error('The signature is wrong');
    }
    const { dataMessage } = OstrelService.Content.decode(removeMessagePadding(padded));
    await saveMessage({
      id: crypto.randomUUID(),
      conversationId: roomId,
      source,
      type: 'incoming',
      sent_at: timestamp,
      received_at: Date.now(),
      unread: 1,
      body: dataMessage?.body ?? '',
    });
  }
}
