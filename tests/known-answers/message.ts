import path from 'node:path';
import protobuf from 'protobufjs';
import { expect, vi } from 'vitest';
import { ECKeyPair } from '../../src/core/closed-group-keys';
import { fromBase64ToArray, fromHexToArray, toHex } from '../../src/core/encoding';
import { removeMessagePadding } from '../../src/core/padding';
import { OstrelService } from '../../src/core/schema';
import { openSealedPayload } from '../../src/core/sealed-payload';
import { type ExpectedError, expectOutcome } from '../support/known-answer';

interface Case {
  content: Record<string, unknown>;
  content_bytes: string;
  error?: ExpectedError;
}

interface SentCase extends Case {
  sender_id: string;
  wallet_address: string;
  recipient_public: string;
  recipient_private: string;
  envelope: Record<string, unknown>;
  envelope_bytes: string;
  stored: string;
}

const { Content, Envelope, WebSocketMessage } = OstrelService;

/** Reads the JSON form of the fields, which the generated classes don't know. */
const schema = protobuf.loadSync(
  path.join(import.meta.dirname, '../../protos/OstrelService.proto'),
);
const fieldsOf = (type: string, json: Record<string, unknown>): object =>
  schema.lookupType(`ostrelservice.${type}`).fromObject(json);

export async function run(testCase: Case | SentCase) {
  if ('stored' in testCase) {
    await runSent(testCase);
    return;
  }
  const { content, content_bytes, error } = testCase;
  await expectOutcome(() => plain(Content.decode(fromHexToArray(content_bytes))), {
    result: content && plain(fieldsOf('Content', content)),
    error,
  });
}

async function runSent(testCase: SentCase) {
  const { sender_id, wallet_address, content_bytes, envelope_bytes, error } = testCase;
  if (error) {
    await expectOutcome(() => open(testCase), { error });
    return;
  }
  const content = fieldsOf('Content', testCase.content);
  expect(await open(testCase)).toEqual({
    envelope: plain(fieldsOf('Envelope', testCase.envelope)),
    content: plain(content),
    sender_id,
    wallet_address,
    content_bytes,
    envelope_bytes,
  });
  expect(plain(Content.decode(Content.encode(content).finish()))).toEqual(plain(content));
  const stored = WebSocketMessage.decode(fromBase64ToArray(testCase.stored));
  expect(plain(WebSocketMessage.decode(WebSocketMessage.encode(stored).finish()))).toEqual(
    plain(stored),
  );
}

/** From what the node stores to the content, as the recipient does it. */
async function open({ stored, wallet_address, recipient_public, recipient_private }: SentCase) {
  const { type, request } = WebSocketMessage.decode(fromBase64ToArray(stored));
  expect(type).toBe(WebSocketMessage.Type.REQUEST);
  const body = request?.body as Uint8Array;
  const envelope = Envelope.decode(body);
  vi.stubGlobal('networkType', wallet_address.length === 97 ? 'mainnet' : 'testnet');
  const opened = await openSealedPayload(
    envelope.content as Uint8Array,
    ECKeyPair.fromHexKeyPair({ publicHex: recipient_public, privateHex: recipient_private }),
  );
  const content = removeMessagePadding(opened.body);
  return {
    envelope: plain(envelope),
    content: plain(Content.decode(content)),
    sender_id: opened.senderId,
    wallet_address: opened.walletAddress,
    content_bytes: toHex(content),
    envelope_bytes: toHex(body),
  };
}

/** The fields that are set, with bytes in hex: what two messages of different classes have in common. */
function plain(value: unknown): unknown {
  if (value instanceof Uint8Array) {
    return toHex(value);
  }
  if (Array.isArray(value)) {
    return value.length > 0 ? value.map(plain) : undefined;
  }
  if (typeof value === 'object' && value !== null) {
    return Object.fromEntries(
      Object.entries(value).map(([name, field]) => {
        // Ours are texts where a number would not hold all bits.
        const isId = name === 'id' && typeof field === 'number';
        return [name, isId ? String(field) : plain(field)];
      }),
    );
  }
  return value;
}
