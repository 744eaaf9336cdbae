/** An envelope before and after it is opened. */
import type { OstrelService } from '../../core/schema';

/** As it was polled. Nothing in it is proven. */
export interface SealedEnvelope {
  /** Its row in the envelope cache. */
  readonly id: string;
  readonly type: OstrelService.Envelope.Type;
  /** The closed group that it is for. */
  readonly source: string;
  /** Marks what was polled for a closed group. */
  readonly senderIdentity?: string;
  readonly timestamp: number;
  readonly isVynHolder: boolean;
  readonly content: Uint8Array;
  /** The hash under which the swarm keeps it. */
  readonly messageHash: string;
  /** One of a crowd from the cache, which may be thousands that nobody can open. */
  readonly isOneOfMany?: boolean;
  /** The whole envelope, as the cache keeps it. */
  readonly bytes: Uint8Array;
}

/** Whoever it names has signed its content. */
export interface ReceivedEnvelope {
  readonly id: string;
  /** The sender of a one-to-one envelope, the group of a closed group's. */
  readonly source: string;
  /** The sender's account id. Only closed-group envelopes have it. */
  readonly senderIdentity?: string;
  /** When the sender sent it. With the sender's id it names the message between peers. */
  readonly timestamp: number;
  /** Whether the sender has signed that time. */
  readonly isTimeSigned?: boolean;
  /** The public part of the group's pair that opened it. An envelope that comes back from the cache has lost it. */
  readonly sealedTo?: string;
  /** The sender holds a name of the name service. */
  readonly isVynHolder: boolean;
  /** The sender's. An envelope that comes back from the cache has lost it. */
  readonly walletAddress?: string;
  readonly messageHash: string;
  /** As it was sealed. Unlike all else on an envelope, no node can change it. */
  readonly content: Uint8Array;
}

export function getSender({ senderIdentity, source }: ReceivedEnvelope): string {
  return senderIdentity ?? source;
}

/** For logs. */
export function getEnvelopeId({
  source,
  timestamp,
  id,
}: Pick<ReceivedEnvelope, 'id' | 'source' | 'timestamp'>): string {
  return source ? `${source} ${timestamp} (${id})` : id;
}
