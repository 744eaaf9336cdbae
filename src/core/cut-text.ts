import { PubKey } from './pubkey';

const MENTION = new RegExp(`@${PubKey.regexForPubkeys}`, 'g');

/** The beginning of a text. An emoji at its end is left out, a mention kept, rather than cut in two. */
export function cutText(text: string, maxLength: number): string {
  for (const { index, 0: mention } of text
    .slice(0, maxLength + PubKey.PUBKEY_LEN)
    .matchAll(MENTION)) {
    const end = index + mention.length;
    if (index < maxLength && end > maxLength) {
      return text.slice(0, end);
    }
  }
  return text.slice(0, maxLength).replace(/[\ud800-\udbff]$/, '');
}
