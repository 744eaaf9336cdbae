/** A program that is killed while it receives, again and again. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { mivraGenerateKeyPair } from '../src/core/account-keys';
import { DURATION } from '../src/core/constants';
import { fromUInt8ArrayToBase64, toHex } from '../src/core/encoding';
import { sleepFor } from '../src/core/promises';
import { OstrelService } from '../src/core/schema';
import { getConversationById } from '../src/main/database/conversations';
import { getUnprocessedCount } from '../src/main/database/envelopes';
import { getLastMessagesByConversation } from '../src/main/database/message-pages';
import { close, initializeSql } from '../src/main/database/start';
import { DATABASE_KEY } from './support/account-in-folder';
import { createPeer, type Peer, writeEnvelope } from './support/peer';

const KILLS = 3;
const COUNT = 2000;

test('a program killed while it receives has every message in the end, and none twice', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'mivra-killed-'));
  const mailboxFile = path.join(folder, 'mailbox.json');
  const peer = await createPeer();
  await writeFile(mailboxFile, JSON.stringify(await fillMailbox(peer)));
  for (let run = 0; run <= KILLS; run += 1) {
    const program = spawn(
      process.execPath,
      ['scripts/run.mjs', 'tests/support/receive-until-killed.ts', folder, mailboxFile],
      { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] },
    );
    const ended = once(program, 'exit');
    await once(program, 'message');
    if (run < KILLS) {
      await sleepFor(Math.random() * 300);
      program.kill('SIGKILL');
    }
    await ended;
  }

  await initializeSql({ configDir: folder, key: DATABASE_KEY });
  const bodies = getLastMessagesByConversation(peer.id, 2 * COUNT).map(({ body }) => body);
  expect(bodies.reverse()).toEqual(Array.from({ length: COUNT }, (_, number) => `Text ${number}`));
  expect(getConversationById(peer.id)).toMatchObject({ unreadCount: COUNT, didApproveMe: 1 });
  expect(getUnprocessedCount()).toBe(0);
  close();
  await rm(folder, { recursive: true });
});

/** What the program is told of its account and of the swarm that keeps messages for it. */
async function fillMailbox(peer: Peer) {
  const seed = crypto.getRandomValues(new Uint8Array(32));
  const { pubKey } = await mivraGenerateKeyPair(seed);
  const start = Date.now() - COUNT;
  const { WebSocketMessage } = OstrelService;
  const messages = await Promise.all(
    Array.from({ length: COUNT }, async (_, number) => {
      const content = { dataMessage: { body: `Text ${number}` } };
      const timestamp = start + number;
      const body = await writeEnvelope(peer, pubKey.subarray(1), content, { timestamp });
      const wrapped = { type: WebSocketMessage.Type.REQUEST, request: { body } };
      return {
        hash: `hash${number}`,
        data: fromUInt8ArrayToBase64(WebSocketMessage.encode(wrapped).finish()),
        timestamp,
        expiration: Date.now() + DURATION.DAYS,
      };
    }),
  );
  return { seed: toHex(seed), messages, network: { pushServer: { url: 'http://push.test' } } };
}
