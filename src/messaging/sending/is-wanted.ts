import { OstrelService } from '../../core/schema';
import { getMessageById } from '../conversations/load-messages';
import type { RawMessage } from './raw-message';

/** What the user writes is stored as a message of ours. Once that is deleted, its text goes nowhere any more. */
export async function isWanted({ identifier, plainTextBuffer }: RawMessage): Promise<boolean> {
  const { dataMessage } = OstrelService.Content.decode(plainTextBuffer);
  const isWritten =
    dataMessage &&
    !(dataMessage.flags || dataMessage.reaction || dataMessage.closedGroupControlMessage);
  return !isWritten || (await getMessageById(identifier)) !== null;
}
