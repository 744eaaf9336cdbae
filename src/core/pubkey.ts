/**
 * Ids of accounts and closed groups: "c7" and the 64 hex digits of an X25519 public key, 33 bytes in all. Rooms of
 * social groups have ids of another form.
 */
import { fromHexToArray } from './encoding';
import { pageGlobals } from './page-globals';

const PREFIX = 'c7';
const ONLY_HEX_DIGITS = /^[0-9a-fA-F]+$/;

/** How ids of other kinds begin. None of them is an account's or a closed group's here. */
export enum KeyPrefixType {
  unblinded = '00',
  standard = '05',
  blinded15 = '15',
  blinded25 = '25',
  groupV3 = '03',
}

export class PubKey {
  static readonly PUBKEY_LEN = 66;
  static readonly HEX = '[0-9a-fA-F]';
  /** Finds an id inside a longer text. */
  static readonly regexForPubkeys = `((c7)?${PubKey.HEX}{64})`;
  /** Stands before the id of a closed group in outgoing group messages. */
  static readonly PREFIX_GROUP_VINTROCALE = '__vintrocale_group__!';
  static readonly regex = new RegExp(
    `^(${PubKey.PREFIX_GROUP_VINTROCALE})?(${PREFIX})?(${PubKey.HEX}{64}|${PubKey.HEX}{32})$`,
  );

  /** In lower case. */
  readonly key: string;

  constructor(id: string) {
    if (!PubKey.validate(id)) {
      throw new Error(`Invalid pubkey string passed: ${id}`);
    }
    this.key = id.toLowerCase();
  }

  static cast(id: string | PubKey): PubKey {
    return id instanceof PubKey ? id : new PubKey(id);
  }

  static from(id: string): PubKey | undefined {
    return PubKey.validate(id) ? new PubKey(id) : undefined;
  }

  /** Gives a valid id as it stands, in its own case. */
  static normalize(id: string): string | undefined {
    return PubKey.validate(id) ? id : undefined;
  }

  static validate(id: string | undefined): boolean {
    return id !== undefined && PubKey.regex.test(id);
  }

  /** Whether it is an account's whole id, as others may send anything in the place of one. */
  static isAccountId(id: string): boolean {
    return id.length === PubKey.PUBKEY_LEN && id.startsWith(PREFIX) && ONLY_HEX_DIGITS.test(id);
  }

  /** Checks an id that a user typed. Gives the text to show when it is none. */
  static validateWithError(id: string): string | undefined {
    if (!ONLY_HEX_DIGITS.test(id.replace(/\s/g, ''))) {
      return i18n('invalidMivraId');
    }
    const hasPrefix = id.length === PubKey.PUBKEY_LEN && id.startsWith(PREFIX);
    if (!hasPrefix && id.length !== PubKey.PUBKEY_LEN - PREFIX.length) {
      return i18n('invalidPubkeyFormat');
    }
    // A blank inside can make up for a missing digit.
    return ONLY_HEX_DIGITS.test(id) ? undefined : i18n('invalidMivraId');
  }

  static shorten(id: string | PubKey): string {
    const key = textOf(id);
    if (!key) {
      throw new Error('PubkKey.shorten was given an invalid PubKey to shorten.');
    }
    return `(...${key.slice(-6)})`;
  }

  /** The prefix is "c7", whatever the name says. */
  static remove05PrefixIfNeeded(id: string): string {
    return id.length === PubKey.PUBKEY_LEN && id.startsWith(PREFIX) ? id.slice(PREFIX.length) : id;
  }

  static addVintrocalePrefixIfNeeded(id: string | PubKey): string {
    const key = textOf(id);
    return key.startsWith(PubKey.PREFIX_GROUP_VINTROCALE)
      ? key
      : PubKey.PREFIX_GROUP_VINTROCALE + key;
  }

  static removeVintrocalePrefixIfNeeded(id: string | PubKey): string {
    return textOf(id).replace(PubKey.PREFIX_GROUP_VINTROCALE, '');
  }

  static isEqual(one: string | PubKey, other: string | PubKey): boolean {
    return PubKey.cast(one).isEqual(other);
  }

  static isBlinded(id: string): boolean {
    return id.startsWith(KeyPrefixType.blinded15) || id.startsWith(KeyPrefixType.blinded25);
  }

  isEqual(other: string | PubKey): boolean {
    return this.key === textOf(other).toLowerCase();
  }

  withoutPrefix(): string {
    return PubKey.remove05PrefixIfNeeded(this.key);
  }

  toArray(): Uint8Array<ArrayBuffer> {
    return fromHexToArray(this.key);
  }

  /** The X25519 public key. */
  withoutPrefixToArray(): Uint8Array<ArrayBuffer> {
    return fromHexToArray(this.withoutPrefix());
  }
}

/** The id in the form that service nodes know: on the test network without its prefix. */
export function getStoragePubKey(key: string): string {
  return pageGlobals.mivraFeatureFlags?.useTestNet ? key.slice(2) : key;
}

function textOf(id: string | PubKey): string {
  return id instanceof PubKey ? id.key : id;
}
