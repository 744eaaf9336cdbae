/** The roots of every outgoing message. An instance is complete when it is made, and is not changed afterwards. */
import { TTL_DEFAULT } from '../../../core/constants';
import { OstrelService } from '../../../core/schema';

export interface MessageParams {
  /** Milliseconds since the epoch. */
  readonly timestamp: number;
  /** The id of the stored message that this one sends, where there is one. */
  readonly identifier?: string;
}

export abstract class Message {
  readonly timestamp: number;
  readonly identifier: string;

  constructor({ timestamp, identifier }: MessageParams) {
    if (identifier === '') {
      throw new Error('Cannot set empty identifier');
    }
    if (!timestamp) {
      throw new Error('Cannot set undefined timestamp');
    }
    this.timestamp = timestamp;
    this.identifier = identifier ?? crypto.randomUUID();
  }
}

export abstract class ContentMessage extends Message {
  /** A content with exactly one part. */
  abstract contentProto(): OstrelService.Content.Properties;

  plainTextBuffer(): Uint8Array {
    return OstrelService.Content.encode(this.contentProto()).finish();
  }

  /** How long the swarm keeps it, in milliseconds. */
  ttl(): number {
    return TTL_DEFAULT.TTL_MAX;
  }
}

export abstract class DataMessage extends ContentMessage {
  abstract dataProto(): OstrelService.DataMessage.Properties;

  contentProto(): OstrelService.Content.Properties {
    return { dataMessage: this.dataProto() };
  }
}

/** Fails with the text when a list, a text or bytes are missing or empty. */
export function requireFilled(
  value: { readonly length: number } | null | undefined,
  error: string,
): void {
  if (!value?.length) {
    throw new Error(error);
  }
}
