import path from 'node:path';
import protobuf from 'protobufjs';
import { expect, vi } from 'vitest';
import { ECKeyPair } from '../../src/core/closed-group-keys';
import { fromBase64ToArray, fromHexToArray, toHex } from '../../src/core/encoding';
import { removeMessagePadding } from '../../src/core/padding';
import { OstrelService } from '../../src/core/schema';
import { decryptWithMivraProtocol } from '../../src/core/sealed-payload';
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

export async function run(testCase: Case) {
  const { content, content_bytes, error } = testCase;
  await expectOutcome(() => plain(Content.decode(fromHexToArray(content_bytes))), {
    result: error ? undefined : plain(fieldsOf('Content', content)),
    error,
  });
  if ('envelope' in testCase) {
    await expectSent(testCase as SentCase);
  }
}

async function expectSent(testCase: SentCase) {
  const content = fieldsOf('Content', testCase.content);
  expect(plain(Content.decode(Content.encode(content).finish()))).toEqual(plain(content));

  const stored = WebSocketMessage.decode(fromBase64ToArray(testCase.stored));
  expect(stored.type).toBe(WebSocketMessage.Type.REQUEST);
  const body = stored.request?.body as Uint8Array;
  expect(toHex(body)).toBe(testCase.envelope_bytes);
  expect(plain(WebSocketMessage.decode(WebSocketMessage.encode(stored).finish()))).toEqual(
    plain(stored),
  );

  const envelope = Envelope.decode(body);
  expect(plain(envelope)).toEqual(plain(fieldsOf('Envelope', testCase.envelope)));

  vi.stubGlobal('networkType', testCase.wallet_address.length === 97 ? 'mainnet' : 'testnet');
  const opened = await decryptWithMivraProtocol(
    envelope.content as Uint8Array,
    ECKeyPair.fromHexKeyPair({
      publicHex: testCase.recipient_public,
      privateHex: testCase.recipient_private,
    }),
  );
  expect(opened.senderId).toBe(testCase.sender_id);
  expect(opened.walletAddress).toBe(testCase.wallet_address);
  expect(toHex(removeMessagePadding(opened.body))).toBe(testCase.content_bytes);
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
    return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, plain(field)]));
  }
  return value;
}
