import { expect } from 'vitest';
import {
  fromBase64ToArray,
  fromHexToArray,
  fromUInt8ArrayToBase64,
  toHex,
} from '../../src/core/encoding';
import { jobs } from '../../src/core/worker/jobs';
import { signXeddsa, verifyXeddsa } from '../../src/core/worker/xeddsa';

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
  private: string;
  signed_data: string;
  json: string;
}

const operations = {
  async sign(testCase: SignCase) {
    const message = fromHexToArray(testCase.message);
    const signature = await signXeddsa(fromHexToArray(testCase.private), message);
    expect(toHex(signature)).toBe(testCase.signature);
    expect(await verifyXeddsa(fromHexToArray(testCase.public), message, signature)).toBe(true);
  },

  async verify({ public: publicKey, message, signature, valid }: VerifyCase) {
    const isValid = await verifyXeddsa(
      fromHexToArray(publicKey),
      fromHexToArray(message),
      fromHexToArray(signature),
    );
    expect(isValid).toBe(valid);
  },

  async room(testCase: RoomCase) {
    const { data, public_key, signature } = JSON.parse(testCase.json);
    const signed = await signXeddsa(fromHexToArray(testCase.private), fromBase64ToArray(data));
    expect(toHex(fromBase64ToArray(data))).toBe(testCase.signed_data);
    expect(fromUInt8ArrayToBase64(signed)).toBe(signature);
    const record = {
      sender: public_key.slice(2),
      base64EncodedSignature: signature,
      base64EncodedData: data,
    };
    expect(await jobs.verifyAllSignatures([record])).toEqual([data]);
  },
};

export const run = (testCase: { op: keyof typeof operations }) =>
  operations[testCase.op](testCase as never);
