import { afterEach, describe, expect, test, vi } from 'vitest';
import { getStoragePubKey, PubKey } from './pubkey';

const DIGITS = '0123456789abcdef'.repeat(4);
const ID = `c7${DIGITS}`;
const LEGACY = '__vintrocale_group__!';

afterEach(() => vi.unstubAllGlobals());

test.each([
  [ID, true],
  [`c7${DIGITS.toUpperCase()}`, true],
  [DIGITS, true],
  [DIGITS.slice(32), true],
  [`c7${DIGITS.slice(32)}`, true],
  [LEGACY + ID, true],
  [`C7${DIGITS}`, false],
  [`05${DIGITS}`, false],
  [`${ID}\n`, false],
  [` ${ID}`, false],
  [ID.slice(1), false],
  ['', false],
])('whether %j is an id: %s', (id, isValid) => {
  expect(PubKey.validate(id)).toBe(isValid);
  expect(PubKey.from(id)?.key).toBe(isValid ? id.toLowerCase() : undefined);
  expect(PubKey.normalize(id)).toBe(isValid ? id : undefined);
});

test.each([
  [ID, undefined],
  [DIGITS, undefined],
  [` ${ID}`, 'invalidPubkeyFormat'],
  [`05${DIGITS}`, 'invalidPubkeyFormat'],
  [DIGITS.slice(32), 'invalidPubkeyFormat'],
  [`${ID.slice(0, 30)} ${ID.slice(31)}`, 'invalidMivraId'],
  ['  ', 'invalidMivraId'],
  ['alice', 'invalidMivraId'],
])('typed id %j gets the message %s', (id, message) => {
  vi.stubGlobal('i18n', (key: string) => key);
  expect(PubKey.validateWithError(id)).toBe(message);
});

describe('an id', () => {
  test('fails with the text that is none', () => {
    expect(() => PubKey.cast('05ab')).toThrow('Invalid pubkey string passed: 05ab');
  });

  test('equals itself in any case', () => {
    expect(PubKey.isEqual(ID, ID.toUpperCase())).toBe(true);
    expect(PubKey.isEqual(ID, DIGITS)).toBe(false);
  });

  test('becomes bytes with and without its prefix', () => {
    const id = new PubKey(ID);
    expect([...id.toArray().subarray(0, 2)]).toEqual([0xc7, 0x01]);
    expect(id.withoutPrefixToArray()).toEqual(id.toArray().subarray(1));
  });

  test('loses its prefix only where it has one', () => {
    const withoutPrefix = `c7${DIGITS.slice(2)}`;
    expect(PubKey.remove05PrefixIfNeeded(ID)).toBe(DIGITS);
    expect(PubKey.remove05PrefixIfNeeded(withoutPrefix)).toBe(withoutPrefix);
  });

  test('gets the legacy group prefix once', () => {
    const prefixed = PubKey.addVintrocalePrefixIfNeeded(ID);
    expect(prefixed).toBe(LEGACY + ID);
    expect(PubKey.addVintrocalePrefixIfNeeded(prefixed)).toBe(prefixed);
    expect(PubKey.removeVintrocalePrefixIfNeeded(prefixed)).toBe(ID);
  });

  test.each([
    [`15${DIGITS}`, true],
    [`25${DIGITS}`, true],
    [ID, false],
  ])('%s is blinded: %s', (id, isBlinded) => {
    expect(PubKey.isBlinded(id)).toBe(isBlinded);
  });

  test('is shortened to its end', () => {
    expect(PubKey.shorten(ID)).toBe('(...abcdef)');
    expect(() => PubKey.shorten('')).toThrow('PubkKey.shorten was given an invalid PubKey');
  });

  test('goes to the service nodes of the test network without its first two characters', () => {
    expect(getStoragePubKey(ID)).toBe(ID);
    vi.stubGlobal('mivraFeatureFlags', { useTestNet: true });
    expect(getStoragePubKey(ID)).toBe(DIGITS);
  });
});
