/** What the app password may be, and the hash by which it is known again. Blanks around it never count. */
import { sha512 } from '@noble/hashes/sha2.js';
import { toHex } from './encoding';

const MIN_PASSWORD_LENGTH = 4;
export const MAX_PASSWORD_LENGTH = 26;

/** Printable ASCII without the two quotes. */
const ALLOWED = /^[ !#-&(-~]*$/;

/** Gives the text of the first rule that the password breaks, or nothing. */
export function validatePassword(phrase: unknown): string | null {
  if (typeof phrase !== 'string') {
    return i18n('passwordTypeError');
  }
  const password = phrase.trim();
  if (!password) {
    return i18n('passwordFieldEmpty');
  }
  if (password.length < MIN_PASSWORD_LENGTH || password.length > MAX_PASSWORD_LENGTH) {
    return i18n('passwordLengthError');
  }
  return ALLOWED.test(password) ? null : i18n('passwordCharacterError');
}

export const generateHash = (phrase: string): string =>
  phrase && toHex(sha512(new TextEncoder().encode(phrase.trim())));

export const matchesHash = (phrase: string, hash: string): boolean =>
  phrase !== '' && generateHash(phrase) === hash.trim();
