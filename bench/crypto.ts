/** What every message costs before it leaves: its seal, and the four layers of the request that carries it. */
import sodium from 'libsodium-wrappers-sumo';
import { toHex } from '../src/core/encoding';
import { MessageEncrypter } from '../src/core/message-encrypter';
import { addMessagePadding } from '../src/core/padding';
import { pageGlobals } from '../src/core/page-globals';
import { PubKey } from '../src/core/pubkey';
import { OstrelService } from '../src/core/schema';
import { startUtilsWorker, type UtilsWorker } from '../src/core/worker/bridge';
import { buildOnionGuardNodePayload } from '../src/network/onion-layers';
import type { Snode } from '../src/network/snode';
import { becomeOurselves, WALLET_ADDRESS } from '../tests/support/network-client';
import { makeIdentity } from '../tests/support/peer';
import { bundleUtilsWorker } from '../tests/support/utils-worker';
import type { BenchCase, BenchGroup } from './harness';
import type { RawLayersJob, RawSealJob } from './raw-worker';

const AIM = 1.2;

export async function crypto(): Promise<BenchGroup> {
  await sodium.ready;
  startUtilsWorker.fill(await bundleUtilsWorker());
  const startRawWorker = await bundleUtilsWorker('bench/raw-worker.ts');
  const rawWorker = startRawWorker();
  return {
    cases: [
      await sealedMessage(rawWorker),
      layeredRequest('a four-layer request of 1 KB', 1024, 300, rawWorker),
      layeredRequest('a four-layer request of 6 MB', 6_000_000, 50, rawWorker),
    ],
    end: () => rawWorker.terminate(),
  };
}

async function sealedMessage(rawWorker: UtilsWorker): Promise<BenchCase> {
  const sender = await makeIdentity();
  const recipient = await makeIdentity();
  becomeOurselves(sender);
  pageGlobals.networkType = 'mainnet';
  const device = new PubKey(toHex(recipient.pubKey));
  const recipientKey = device.withoutPrefixToArray();
  const content = new Uint8Array(1024).fill(120);
  const signedLength =
    WALLET_ADDRESS.length + addMessagePadding(content).length + 2 * recipientKey.length;
  const job: RawSealJob = {
    lengths: [signedLength, signedLength + 32],
    senderKey: sender.ed25519KeyPair.privateKey,
    recipientKey,
  };
  return {
    work: 'a sealed message of 1 KB',
    aim: AIM,
    runs: 300,
    ours: () =>
      MessageEncrypter.encrypt(device, content, OstrelService.Envelope.Type.MIVRA_MESSAGE),
    floor: () => answerOf(rawWorker, job),
  };
}

function layeredRequest(
  work: string,
  size: number,
  runs: number,
  rawWorker: UtilsWorker,
): BenchCase {
  const path = [makeNode(), makeNode(), makeNode()];
  const snode = makeNode();
  const body = 'x'.repeat(size);
  const recipientKeys = [snode, ...path].map(node => sodium.from_hex(node.pubkey_x25519));
  const job: RawLayersJob = { recipientKeys, size };
  return {
    work,
    aim: AIM,
    runs,
    ours: () => buildOnionGuardNodePayload(path, { kind: 'snode', snode, body }),
    floor: () => answerOf(rawWorker, job),
  };
}

/** The floor is in a thread too, since memory costs more there, and asked by a bare message. */
function answerOf(rawWorker: UtilsWorker, job: RawSealJob | RawLayersJob): Promise<unknown> {
  return new Promise(resolve => {
    rawWorker.addEventListener('message', resolve, { once: true });
    rawWorker.postMessage(job, []);
  });
}

const makeNode = (): Snode => ({
  ip: '127.0.0.1',
  port: 22021,
  pubkey_x25519: sodium.crypto_box_keypair('hex').publicKey,
  pubkey_ed25519: sodium.crypto_sign_keypair('hex').publicKey,
});
