/** What every row of the timeline stands in: it notices when the row is seen. */
import type { MouseEvent, ReactNode } from 'react';

interface Props {
  readonly messageId: string;
  readonly receivedAt: number | undefined;
  readonly isUnread: boolean;
  readonly className?: string;
  readonly onContextMenu?: (event: MouseEvent<HTMLElement>) => void;
  readonly children?: ReactNode;
}

export function ReadableMessage(_props: Props): ReactNode {
  throw new Error('not built yet');
}
