import { expect } from 'vitest';
import { fromHexToArray, fromUInt8ArrayToBase64, toHex } from '../../src/core/encoding';
import { addMessagePadding } from '../../src/core/padding';
import { jobs } from '../../src/core/worker/jobs';
import { signXeddsa, verifyXeddsa } from '../../src/core/worker/xeddsa';
import { byOperation } from '../support/known-answer';

interface SignCase {
  private: string;
  public: string;
  message: string;
  signature: string;
}

interface VerifyCase {
  public: string;
  message: string;
  signature: string;
  valid: boolean;
}

/** A room's message is signed as it travels: padded, in base64. */
interface RoomCase {
  account_id: string;
  private: string;
  content: string;
  json: string;
}

const operations = {
  async sign(testCase: SignCase) {
    const message = fromHexToArray(testCase.message);
    const signature = await signXeddsa(fromHexToArray(testCase.private), message);
    expect(toHex(signature)).toBe(testCase.signature);
    expect(await verifyXeddsa(fromHexToArray(testCase.public), message, signature)).toBe(true);
  },

  async verify({ public: sender, message, signature, valid }: VerifyCase) {
    const data = fromUInt8ArrayToBase64(fromHexToArray(message));
    const record = {
      sender,
      base64EncodedSignature: fromUInt8ArrayToBase64(fromHexToArray(signature)),
      base64EncodedData: data,
    };
    expect(await jobs.verifyAllSignatures([record])).toEqual(valid ? [data] : []);
  },

  async room(testCase: RoomCase) {
    const { data, signature } = JSON.parse(testCase.json);
    const padded = addMessagePadding(fromHexToArray(testCase.content));
    expect(fromUInt8ArrayToBase64(padded)).toBe(data);
    const signed = await signXeddsa(fromHexToArray(testCase.private), padded);
    expect(fromUInt8ArrayToBase64(signed)).toBe(signature);
    const record = {
      sender: testCase.account_id.slice(2),
      base64EncodedSignature: signature,
      base64EncodedData: data,
    };
    expect(await jobs.verifyAllSignatures([record])).toEqual([data]);
  },
};

export const run = byOperation(operations);
