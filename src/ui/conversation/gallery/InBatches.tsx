/** Draws a long list bit by bit, as the user comes near the end of what is drawn. */
import { type ReactNode, useRef } from 'react';
import { useIsNear } from '../../kit/use-is-near';

interface Props<Item> {
  readonly items: readonly Item[];
  /** Gives its element a key. */
  readonly children: (item: Item) => ReactNode;
}

const BATCH = 30;

export const InBatches = <Item,>({ items, children: draw }: Props<Item>) => (
  <>
    {items.slice(0, BATCH).map(draw)}
    {items.length > BATCH && <Rest items={items.slice(BATCH)}>{draw}</Rest>}
  </>
);

function Rest<Item>(props: Props<Item>) {
  const start = useRef<HTMLSpanElement>(null);
  return useIsNear(start) ? <InBatches {...props} /> : <span ref={start} />;
}
