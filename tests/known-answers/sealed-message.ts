import { expect, vi } from 'vitest';
import { ECKeyPair } from '../../src/core/closed-group-keys';
import { fromHexToArray, toHex } from '../../src/core/encoding';
import { addMessagePadding, removeMessagePadding } from '../../src/core/padding';
import { openSealedPayload, sealPayload } from '../../src/core/sealed-payload';
import { getSodiumRenderer } from '../../src/core/sodium';
import { type ExpectedError, expectOutcome } from '../support/known-answer';

interface Case {
  network: 'mainnet' | 'testnet';
  recipient_public: string;
  recipient_private: string;
  box: string;
  error?: ExpectedError;
}

interface SealCase extends Case {
  wallet_address: string;
  sender_id: string;
  sender_ed25519_public: string;
  sender_ed25519_private: string;
  content: string;
  body: string;
  payload: string;
}

export async function run(testCase: Case) {
  vi.stubGlobal('networkType', testCase.network);
  const { recipient_public, recipient_private, box, error } = testCase;
  const keyPair = ECKeyPair.fromHexKeyPair({
    publicHex: recipient_public,
    privateHex: recipient_private,
  });
  if (error) {
    await expectOutcome(() => openSealedPayload(fromHexToArray(box), keyPair), { error });
    return;
  }
  const { body, content, payload, sender_id, wallet_address, ...sender } = testCase as SealCase;
  const opened = await openSealedPayload(fromHexToArray(box), keyPair);
  expect(opened.senderId).toBe(sender_id);
  expect(opened.walletAddress).toBe(wallet_address);
  expect(toHex(opened.body)).toBe(body);
  if (body !== content) {
    expect(toHex(removeMessagePadding(opened.body))).toBe(content);
    expect(toHex(addMessagePadding(fromHexToArray(content)))).toBe(body);
  }

  const sealed = await sealPayload(
    new TextEncoder().encode(wallet_address),
    fromHexToArray(body),
    {
      publicKey: fromHexToArray(sender.sender_ed25519_public),
      privateKey: fromHexToArray(sender.sender_ed25519_private),
    },
    keyPair.publicKeyData,
  );
  const sodium = await getSodiumRenderer();
  const ownPayload = sodium.crypto_box_seal_open(
    sealed,
    keyPair.publicKeyData,
    keyPair.privateKeyData,
  );
  expect(toHex(ownPayload)).toBe(payload);
}
