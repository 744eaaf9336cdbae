import { expect, test } from 'vitest';
import { fromHexToArray, toHex } from './encoding';
import { OstrelService } from './schema';

const { ConfigurationMessage, DataMessage, Envelope, ReceiptMessage, Unsend } = OstrelService;

test('a field without a value is absent, one with a zero value is not', () => {
  const type = Envelope.Type.MIVRA_MESSAGE;
  const bytes = Envelope.encode({ type, timestamp: 1, isVynHolder: false }).finish();
  expect(toHex(bytes)).toBe('080628014800');
  expect(Envelope.decode(bytes)).toStrictEqual({ type, timestamp: 1, isVynHolder: false });
});

test('times are numbers, and repeated ones are written one by one', () => {
  const timestamp = [1777547763579, 1];
  const bytes = ReceiptMessage.encode({ type: 1, timestamp }).finish();
  expect(toHex(bytes)).toBe('080110fbbee9f0dd331001');
  expect(ReceiptMessage.decode(bytes).timestamp).toEqual(timestamp);
  expect(ReceiptMessage.decode(Uint8Array.of(8, 1)).timestamp).toEqual([]);
});

test('ids keep all their 64 bits', () => {
  const { decode, encode } = OstrelService.AttachmentPointer;
  const bytes = encode({ id: '18446744073709551614' }).finish();
  expect(toHex(bytes)).toBe('09feffffffffffffff');
  expect(decode(bytes)).toEqual({ id: '18446744073709551614' });
});

test('a message without a required field fails, one with an unknown field does not', () => {
  expect(() => Unsend.decode(fromHexToArray('0801'))).toThrow();
  const { Payment } = DataMessage;
  expect(Payment.decode(fromHexToArray('0a01351201781a0161'))).toEqual({ amount: '5', txnId: 'a' });
});

test('millions of empty fields are no message', () => {
  const fillWith = (count: number) =>
    Uint8Array.from({ length: 2 * count }, (_, i) => (i % 2 ? 0 : 0x0a));
  expect(ConfigurationMessage.decode(fillWith(10_000)).closedGroups).toHaveLength(10_000);
  expect(() => ConfigurationMessage.decode(fillWith(1_000_000))).toThrow('fields');
});
