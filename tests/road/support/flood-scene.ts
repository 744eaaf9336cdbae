/** A user who is flooded, and a friend who writes meanwhile. All is written straight into swarms, rooms and onto servers. */
import { mkdir, mkdtemp, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { LocalNetwork, ServerHost } from '../../../localnet';
import { DURATION } from '../../../src/core/constants';
import { fromHexToArray, fromUInt8ArrayToBase64 } from '../../../src/core/encoding';
import { fewAtATime } from '../../../src/core/promises';
import { OstrelService } from '../../../src/core/schema';
import { sealAttachment } from '../../../src/core/transport-cipher';
import { nodeHttpClient } from '../../../src/shell/main/http-client';
import { type FileOfOthers, makeHonestFiles } from '../../support/hostile-files';
import { createPeer, type Peer, writeEnvelope, writeRoomMessage } from '../../support/peer';
import { createAccount, startUser, type User } from './accounts';
import { startNetwork } from './program';

const { WebSocketMessage } = OstrelService;

export interface Scene {
  readonly network: LocalNetwork;
  /** Where the network keeps its files. */
  readonly state: string;
  readonly friend: Peer;
  user: User;
}

/** With the friend, and without. */
export const ROOM = 'garden';
export const OTHER_ROOM = 'help';
const PHOTO = makeHonestFiles()['small.png'] as FileOfOthers;

/** The user knows the friend, and is in the rooms. */
export async function startScene(): Promise<Scene> {
  const state = await mkdtemp(path.join(os.tmpdir(), 'mivra-floods-'));
  const network = await startNetwork({ state });
  const user = await startUser(await createAccount('Alice', network));
  const scene = { network, state, user, friend: await createPeer() };
  await meet(scene, scene.friend);
  for (const { id, address } of network.rooms()) {
    if (id === ROOM || id === OTHER_ROOM) {
      await user.program.run(user.page, ({ messenger }, to) => messenger.joinRoom(to), address);
    }
  }
  return scene;
}

async function meet({ user }: Scene, { id }: Peer): Promise<void> {
  await user.program.run(
    user.page,
    async ({ messenger, files }, id) => {
      await messenger.meet({ [id]: id });
      await files.trust(id);
    },
    id,
  );
}

/** Another contact. */
export async function meetSomebody(scene: Scene): Promise<Peer> {
  const contact = await createPeer();
  await meet(scene, contact);
  return contact;
}

export async function tellUser(
  scene: Scene,
  sender: Peer,
  contents: readonly OstrelService.Content.Properties[],
): Promise<void> {
  const { id } = scene.user;
  const key = fromHexToArray(id).subarray(1);
  await store(scene, id, await Promise.all(contents.map(it => writeEnvelope(sender, key, it))));
}

/** As nodes keep it. */
export function wrap(envelope: Uint8Array): string {
  const message = { type: WebSocketMessage.Type.REQUEST, request: { body: envelope } };
  return fromUInt8ArrayToBase64(WebSocketMessage.encode(message).finish());
}

/** For an account or a group. */
export async function store(
  { network }: Scene,
  id: string,
  envelopes: readonly Uint8Array[],
  namespace = 0,
): Promise<void> {
  const inTurn = fewAtATime(50);
  const storeOne = async (envelope: Uint8Array) => {
    const params = {
      pubKey: id,
      namespace,
      data: wrap(envelope),
      ttl: String(DURATION.HOURS),
      timestamp: String(Date.now()),
    };
    for (const { ip, port } of network.swarmOf(id)) {
      const { body } = await nodeHttpClient({
        url: `https://${ip}:${port}/storage_rpc/v1`,
        method: 'POST',
        body: JSON.stringify({ jsonrpc: '2.0', id: '0', method: 'store', params }),
        tls: 'any-certificate',
      });
      // One that floods the user takes none.
      if (JSON.parse(new TextDecoder().decode(body)).hash) {
        return;
      }
    }
    throw new Error('No node takes the message');
  };
  await Promise.all(envelopes.map(envelope => inTurn(() => storeOne(envelope))));
}

let fileCount = 0;

/** Gives what a message tells of it. Rooms keep files as they are. */
async function putFile(
  { network, state }: Scene,
  host: ServerHost,
  { contentType, data }: FileOfOthers,
): Promise<OstrelService.AttachmentPointer.Properties> {
  fileCount += 1;
  const isSealed = host === 'files.test';
  const { ciphertext, ...secrets } = isSealed
    ? await sealAttachment(data, true)
    : { ciphertext: data };
  await mkdir(path.join(state, host), { recursive: true });
  await writeFile(path.join(state, host, `${fileCount}`), fromUInt8ArrayToBase64(ciphertext));
  const url = `${network.configuration.fileServer.url}/files/${fileCount}`;
  return { id: `${fileCount}`, url, contentType, size: data.length, ...secrets };
}

export async function post(
  scene: Scene,
  room: string,
  sender: Peer,
  body: string,
  file: FileOfOthers,
): Promise<void> {
  const attachments = [await putFile(scene, 'rooms.test', file)];
  const message = await writeRoomMessage(sender, body, Date.now(), { attachments });
  scene.network.changeRoom(room, 'message', message);
}

/** Where the friend writes. */
const ways = {
  async chat(scene: Scene, body: string): Promise<void> {
    const attachments = [await putFile(scene, 'files.test', PHOTO)];
    const dataMessage = { body, attachments, timestamp: Date.now() };
    await tellUser(scene, scene.friend, [{ dataMessage }]);
  },
  room: (scene: Scene, body: string) => post(scene, ROOM, scene.friend, body, PHOTO),
};

export type Way = keyof typeof ways;

/** The friend's chat, or the room. Who is at its end goes on with what arrives. */
export async function open({ user, friend }: Scene, way: Way): Promise<void> {
  await user.program.run(
    user.page,
    ({ openConversationWithMessages }, conversationKey) =>
      openConversationWithMessages({ conversationKey }),
    way === 'chat' ? friend.id : `publicChat:${ROOM}@http://rooms.test`,
  );
  // From what an earlier flood left unread.
  await user.page.keyboard.press('End');
}

/** In seconds. */
export interface Arrival {
  readonly text: number;
  readonly photo: number;
}

let textCount = 0;

/** The friend writes a text with a photo. Each has arrived when the user sees it in the open conversation. */
export async function hearFriend(scene: Scene, way: Way): Promise<Arrival> {
  const { page } = scene.user;
  textCount += 1;
  const text = `Friendly${textCount}`;
  const startedAt = Date.now();
  await ways[way](scene, text);
  const see = async (isWithPhoto: boolean) => {
    await page.waitForFunction(isSeen, {}, text, isWithPhoto);
    return (Date.now() - startedAt) / 1000;
  };
  return { text: await see(false), photo: await see(true) };
}

/** Works in the page. What lies behind a dialog cannot be seen. */
function isSeen(text: string, isWithPhoto: boolean): boolean {
  const rows = [...document.querySelectorAll('main article')];
  const row = rows.find(({ textContent }) => textContent.includes(text));
  if (!row || (isWithPhoto && !row.querySelector<HTMLImageElement>('img.picture')?.naturalWidth)) {
    return false;
  }
  const { x, y, width, height } = row.getBoundingClientRect();
  return row.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}
