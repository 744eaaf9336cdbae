/** Checks of signatures that were made with X25519 keys, as messages in rooms carry them. */
import { Field } from '@noble/curves/abstract/modular.js';
import { isSignedBy } from './keys';

const field = Field(2n ** 255n - 19n, { isLE: true });

export function isSignedByAccount(x25519Key: Buffer, bytes: Buffer, signature: Buffer): boolean {
  const u = field.fromBytes(x25519Key);
  const y = field.div(field.sub(u, field.ONE), field.add(u, field.ONE));
  return isSignedBy(Buffer.from(field.toBytes(y)), bytes, signature);
}
