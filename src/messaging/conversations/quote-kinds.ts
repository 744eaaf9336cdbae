/**
 * The quote of a message that has more to say than its body: an invitation, a payment or shared contacts. The quote's
 * text is then the JSON text of a record, which travels as it is. Anybody can send such a text, so it may hold anything.
 */
import type { MessageAttributes } from '../../data/message-record';

export type QuotedKind =
  | {
      readonly '@type': 'OpenGroupInvitation';
      readonly groupName?: string;
      readonly groupUrl?: string;
    }
  | { readonly '@type': 'Payment'; readonly amount?: string; readonly txnId?: string }
  | {
      readonly '@type': 'SharedContact';
      /** Each is the JSON text of a list. */
      readonly address?: string;
      readonly name?: string;
    };

const START = '{"kind"';

const TYPES: readonly QuotedKind['@type'][] = ['OpenGroupInvitation', 'Payment', 'SharedContact'];

export function writeQuotedKind({
  groupInvitation,
  payment,
  sharedContact,
}: Pick<MessageAttributes, 'groupInvitation' | 'payment' | 'sharedContact'>): string | undefined {
  const write = (kind: QuotedKind) => JSON.stringify({ kind });
  if (sharedContact) {
    return write({
      '@type': 'SharedContact',
      address: sharedContact.address,
      name: sharedContact.name,
    });
  }
  if (payment) {
    return write({ '@type': 'Payment', amount: payment.amount, txnId: payment.txnId });
  }
  return (
    groupInvitation &&
    write({
      '@type': 'OpenGroupInvitation',
      groupName: groupInvitation.name,
      groupUrl: groupInvitation.url,
    })
  );
}

/** Nothing for an ordinary text. */
export function readQuotedKind(text: string | null | undefined): QuotedKind | undefined {
  if (!text?.startsWith(START)) {
    return undefined;
  }
  const kind = parse(text)?.kind as QuotedKind | null | undefined;
  const isWhole =
    kind &&
    TYPES.includes(kind['@type']) &&
    Object.values(kind).every(value => typeof value !== 'object');
  return isWhole ? kind : undefined;
}

function parse(text: string) {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
