/** Stands above the first message of a day. */
interface Props {
  readonly timestamp: number;
  readonly messageId: string;
}

export function MessageDateBreak(_props: Props): React.ReactNode {
  throw new Error('not built yet');
}
