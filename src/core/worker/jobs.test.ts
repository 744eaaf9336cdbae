/*
 * Calls the worker's jobs in the test's own thread, directly or through `runJob`, which turns a
 * failure into a reply with an error text. The cases are about bad input: it must cost no other
 * record its result, and must come back as an error that can be told from success.
 */
import { expect, test } from 'vitest';
import { fromUInt8ArrayToBase64, toHex } from '../encoding';
import { getSodiumRenderer } from '../sodium';
import { jobs } from './jobs';
import { runJob } from './serve-jobs';
import { signXeddsa } from './xeddsa';

test('a signature that does not hold, or does not even decode, costs the others nothing', async () => {
  const { publicKey, privateKey } = (await getSodiumRenderer()).crypto_box_keypair();
  const sign = async (text: string) => {
    const data = new TextEncoder().encode(text);
    return {
      sender: toHex(publicKey),
      base64EncodedSignature: fromUInt8ArrayToBase64(await signXeddsa(privateKey, data)),
      base64EncodedData: fromUInt8ArrayToBase64(data),
    };
  };
  const first = await sign('first');
  const last = await sign('last');

  // The broken records stand between two good ones, so a loop that gave up at the first failure
  // would lose the last.
  const verified = await jobs.verifyAllSignatures([
    first,
    { ...last, base64EncodedData: 'b3RoZXI=' },
    { ...last, base64EncodedSignature: 'AAAA' },
    { ...last, base64EncodedSignature: undefined as unknown as string },
    { ...last, sender: 'abc' },
    { ...last, sender: 'f'.repeat(64) },
    last,
  ]);

  expect(verified).toEqual([first.base64EncodedData, last.base64EncodedData]);
});

// Every plain object inherits `toString`, so looking the name up without asking whether it is the
// table's own would find a function.
test.each(['toString', 'nothing'])('there is no job "%s"', async name => {
  expect(await runJob(jobs, [5, name])).toEqual([5, 'There is no such job', undefined]);
});

test('a failure without words still reads as one', async () => {
  const signed = {
    // As Chromium's WebCrypto fails.
    [Symbol.iterator]() {
      // Thrown by the loop's head, outside the `try` around each record, so the whole job fails.
      // The page takes an empty error text for success, hence the exception's name in its place.
      throw new DOMException('', 'OperationError');
    },
  };
  expect(await runJob(jobs, [1, 'verifyAllSignatures', signed])).toEqual([
    1,
    'OperationError',
    undefined,
  ]);
});

test('a node that answers with a million values keeps the worker from nobody', async () => {
  // The opening brace sends this through `readJson` before anything is decrypted, so the key plays
  // no part.
  const reply = new TextEncoder().encode(`{"result":"","more":[${'{},'.repeat(1e6)}0]}`);
  const opening = jobs.openOnionReply(new Uint8Array(32), reply);
  await expect(opening).rejects.toThrow('too many values');
});
