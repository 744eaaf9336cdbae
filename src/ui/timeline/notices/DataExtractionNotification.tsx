/** A contact saved a file of ours, or took a screenshot. */
import type { PropsForDataExtractionNotification } from '../../../state/message-props';

export function DataExtractionNotification(
  _props: PropsForDataExtractionNotification,
): React.ReactNode {
  throw new Error('not built yet');
}
