/** An opened envelope: who sent its content, and where it belongs. The sender comes from the signature alone. */

export interface ReceivedEnvelope {
  /** Its row in the envelope cache. */
  readonly id: string;
  /** The sender of a one-to-one envelope, the group of a closed group's. */
  readonly source: string;
  /** The sender's account id. Only closed-group envelopes have it. */
  readonly senderIdentity?: string;
  /** When the sender sent it. With the sender's id it names the message between peers. */
  readonly timestamp: number;
  /** The sender holds a name of the name service. */
  readonly isVynHolder: boolean;
  /** The hash under which the swarm keeps it. */
  readonly messageHash: string;
}

export function getSender({ senderIdentity, source }: ReceivedEnvelope): string {
  return senderIdentity ?? source;
}

/** For logs. */
export function getEnvelopeId({ source, timestamp, id }: ReceivedEnvelope): string {
  return `${source} ${timestamp} (${id})`;
}
