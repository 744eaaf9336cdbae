/** Names what somebody posted into a room. A server that is asked twice keeps two messages, of one name. */
import { sha256 } from '../../core/sha256';
import type { UnsignedRoomMessage } from './surroundings';

export const getPostedHash = ({
  sender,
  base64EncodedData,
}: Pick<UnsignedRoomMessage, 'sender' | 'base64EncodedData'>): string =>
  sha256(`${sender} ${base64EncodedData}`);
