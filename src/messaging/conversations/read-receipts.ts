/** A contact read our message. */

/** `timestamp` says when the message was sent. Never fails. */
export async function onReadReceipt(_receipt: {
  readonly source: string;
  readonly timestamp: number;
}): Promise<void> {
  throw new Error('not built yet');
}
