/** What receiving calls in the folders above its own. `connectMessaging` fills it. */
import { createHook } from '../../core/hook';
import type { OstrelService } from '../../core/schema';
import type { ReceivedEnvelope } from './envelope';

/**
 * Handles one kind of content. An envelope stays in the cache, and is handed over again at later starts, until its
 * handler calls `removeFromCache`.
 */
export type ContentHandler<Message> = (
  envelope: ReceivedEnvelope,
  message: Message,
) => Promise<void>;

/** The kinds of content that other folders own. Each is one handler there. */
export interface ContentHandlers {
  readonly callMessage: ContentHandler<OstrelService.CallMessage>;
  /** Runs beside the envelopes that follow. */
  readonly configurationMessage: ContentHandler<OstrelService.ConfigurationMessage>;
  readonly closedGroupControlMessage: ContentHandler<OstrelService.DataMessage.ClosedGroupControlMessage>;
}

export interface ReceivingSurroundings {
  readonly contentHandlers: ContentHandlers;
  /** Somebody has sealed a message to a pair that the group has replaced. */
  readonly helpWithOldKeyPair: (groupId: string, senderId: string, sentAt: number) => void;
}

export const receivingSurroundings = createHook<ReceivingSurroundings>('receiving');
