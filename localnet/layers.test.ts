/*
 * Checks frames, layer keys, sealing and peeling against recorded vectors, so that a change in the
 * byte format shows. The early tests take one function or one pair at a time; the last runs a
 * whole request through them, where the plaintext of each peeled layer is itself a frame that
 * yields the next one.
 */
import { expect, test } from 'vitest';
import layerCipher from '../tests/vectors/layer-cipher.json';
import onionFrame from '../tests/vectors/onion-frame.json';
import onionRequest from '../tests/vectors/onion-request.json';
import { keyPairFrom } from './keys';
import { agreeOnKey, keyOfLayer, open, peel, readFrame, seal, writeFrame } from './layers';

const bytes = (hex = '') => Buffer.from(hex, 'hex');
const recipient = (secret = '') => keyPairFrom('x25519', bytes(secret));

test.each(onionFrame.cases)('a frame of $name', ({ ciphertext, json, frame }) => {
  expect(writeFrame(bytes(ciphertext), JSON.parse(json)).toString('hex')).toBe(frame);
  expect(readFrame(bytes(frame))).toEqual({
    ciphertext: bytes(ciphertext),
    record: JSON.parse(json),
  });
});

// The third length reads as -1 when signed, though valid JSON follows it. In the last, the length
// 1 takes the only byte as ciphertext and leaves nothing to parse.
test.each([
  ['shorter than its length word', '0300'],
  ['with a length beyond its end', '090000000102037b7d'],
  ['with a negative length', 'ffffffff7b7d'],
  ['without JSON', '01000000ff'],
])('a frame %s is refused', (_, frame) => {
  expect(() => readFrame(bytes(frame))).toThrow();
});

const casesOf = (op: string) => layerCipher.cases.filter(layer => layer.op === op);

test.each(casesOf('encrypt'))('both ends of a layer find the same key: $name', layer => {
  const { privateKey } = recipient(layer.ephemeral_private);
  const [ours, theirs] = [bytes(layer.ephemeral_public), bytes(layer.recipient_public)];
  // The sender joins its private key to the recipient's public one; the two public keys then
  // follow, ephemeral first. Swapping them would break the match with keyOfLayer.
  const key = agreeOnKey(privateKey, theirs, ours, theirs);
  expect(key.toString('hex')).toBe(layer.symmetric_key);
  expect(keyOfLayer(ours, recipient(layer.recipient_private))).toEqual(key);
  // A fixed nonce makes the output comparable. Opening is given only the key, so the sealed bytes
  // must carry the nonce.
  const sealed = seal(key, bytes(layer.plaintext), bytes(layer.nonce));
  expect(sealed.toString('hex')).toBe(layer.ciphertext);
  expect(open(key, sealed).toString('hex')).toBe(layer.plaintext);
});

test.each(casesOf('decrypt'))('a sealed text opens only unchanged: $name', layer => {
  // Kept as a function so that the error arises inside `expect`.
  const opened = () => open(bytes(layer.symmetric_key), bytes(layer.ciphertext)).toString('hex');
  if (layer.error) {
    expect(opened).toThrow();
  } else {
    expect(opened()).toBe(layer.plaintext);
  }
});

test.each(casesOf('derive'))('a key that gives no secret is refused: $name', layer => {
  const { ephemeral_public, recipient_private } = layer;
  expect(() => keyOfLayer(bytes(ephemeral_public), recipient(recipient_private))).toThrow();
});

test.each(onionRequest.cases)('a request to a $name is peeled hop by hop', request => {
  const { path, target, layers, reply } = request;
  let body: Buffer = bytes(request.body);
  for (const [index, { x25519_private }] of path.entries()) {
    const layer = peel(readFrame(body), recipient(x25519_private));
    expect(layer.key.toString('hex')).toBe(layers[index]?.symmetric_key);
    const { ciphertext, record } = readFrame(layer.plaintext);
    expect(JSON.stringify(record)).toBe(layers[index]?.json);
    // The next hop is handed only the ephemeral key; the rest of the record stays with this hop.
    body = writeFrame(ciphertext, { ephemeral_key: record.ephemeral_key });
  }
  const { plaintext, key } = peel(readFrame(body), recipient(target.x25519_private));
  const json = layers.at(-1)?.json ?? '';
  // A request for storage arrives as a frame around its body, any other as the bare JSON.
  const isForStorage = json === '{"headers":{}}';
  expect(plaintext.toString()).toBe(
    isForStorage
      ? writeFrame(Buffer.from(`${request.request.body}`), { headers: {} }).toString()
      : json,
  );
  // No base64 text starts with a brace, so the first character tells a wrapped reply from a bare
  // one. Either is sealed with the key of the target's layer.
  const text = reply.text.startsWith('{') ? JSON.parse(reply.text).result : reply.text;
  expect(open(key, Buffer.from(text, 'base64')).toString()).toBe(reply.json);
});
