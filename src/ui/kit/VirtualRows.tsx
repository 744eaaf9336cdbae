/**
 * A long list whose rows have known heights: only those in view are drawn. For the keyboard it is one stop; the arrow
 * keys lead from row to row.
 */
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { styled } from 'styled-components';
import { useKeptFocus } from './use-kept-focus';

/** Drawn above and below the view, so that fast scrolling shows no gaps. In pixels. */
const MARGIN = 240;
/** Most scrolling stays within one step, and draws nothing anew. In pixels. */
const STEP = 120;

export interface VirtualRow {
  readonly id: string;
  /** Pixels, with the space to the next row. */
  readonly height: number;
  /** Has nothing to reach by keyboard. */
  readonly isHeading?: boolean;
}

interface Props<Row extends VirtualRow> {
  readonly rows: readonly Row[];
  /** Where the keyboard enters the list at first; else at its first row. */
  readonly startId?: string;
  readonly 'aria-label'?: string;
  /** Whatever can be focused in the row takes the tab index. The row's main button comes first. */
  readonly children: (row: Row, tabIndex: 0 | -1) => ReactNode;
}

export function VirtualRows<Row extends VirtualRow>({
  rows,
  startId,
  'aria-label': label,
  children: drawRow,
}: Props<Row>) {
  const scroller = useRef<HTMLDivElement>(null);
  const tops = useMemo(() => addUp(rows), [rows]);
  const [first, end] = useRowsInView(scroller, tops);
  const [focusedId, setFocusedId] = useState<string>();
  const keptFocus = useKeptFocus();

  const reachable = useMemo(() => rows.filter(({ isHeading }) => !isHeading), [rows]);
  // It stays the entry when others move above it, or each of them would be drawn anew for that.
  const [firstId] = useState(reachable[0]?.id);
  const isThere = (id: string | undefined) => reachable.some(row => row.id === id);
  const currentId = [focusedId, startId, firstId].find(isThere) ?? reachable[0]?.id;

  function moveFocus(event: KeyboardEvent) {
    const place = reachable.findIndex(({ id }) => id === currentId);
    const target = reachable[Math.min(Math.max(step(event.key, place), 0), reachable.length - 1)];
    if (!target || step(event.key, place) === place) {
      return;
    }
    event.preventDefault();
    // A row that was out of view has to be drawn first.
    flushSync(() => setFocusedId(target.id));
    const row = scroller.current?.querySelector(`[data-row="${CSS.escape(target.id)}"]`);
    row?.scrollIntoView({ block: 'nearest' });
    row?.querySelector<HTMLElement>('button')?.focus({ preventScroll: true });
  }

  return (
    <Scroller ref={scroller} onKeyDown={moveFocus} {...keptFocus}>
      <List aria-label={label} style={{ height: tops.at(-1) }}>
        {rows.map(
          (row, index) =>
            // The focus must not go with a row that scrolls out of view.
            ((index >= first && index < end) || row.id === currentId) && (
              <Place
                key={row.id}
                data-row={row.id}
                aria-setsize={rows.length}
                aria-posinset={index + 1}
                style={{ height: row.height, top: tops[index] }}
                onFocus={() => setFocusedId(row.id)}
              >
                {drawRow(row, row.id === currentId ? 0 : -1)}
              </Place>
            ),
        )}
      </List>
    </Scroller>
  );
}

const PAGE = 8;

/** Where a key leads from a place; the same place for other keys. */
function step(key: string, place: number): number {
  const places: Readonly<Record<string, number>> = {
    ArrowUp: place - 1,
    ArrowDown: place + 1,
    PageUp: place - PAGE,
    PageDown: place + PAGE,
    Home: 0,
    End: Number.POSITIVE_INFINITY,
  };
  return places[key] ?? place;
}

/** Where each row begins, and the end of the last one. */
function addUp(rows: readonly VirtualRow[]): number[] {
  const tops = [0];
  for (const { height } of rows) {
    tops.push((tops.at(-1) ?? 0) + height);
  }
  return tops;
}

/** The index of the first row to draw, and of the first one after those. */
function useRowsInView(scroller: RefObject<HTMLDivElement | null>, tops: readonly number[]) {
  const [{ top, height }, setView] = useState({ top: 0, height: innerHeight });

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) {
      return;
    }
    const readView = () =>
      setView(last => {
        const view = {
          top: Math.round(element.scrollTop / STEP) * STEP,
          height: element.clientHeight || innerHeight,
        };
        return view.top === last.top && view.height === last.height ? last : view;
      });
    readView();
    const observer = new ResizeObserver(readView);
    observer.observe(element);
    element.addEventListener('scroll', readView, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', readView);
    };
  }, [scroller]);

  const first = tops.findLastIndex(rowTop => rowTop <= top - MARGIN);
  const end = tops.findIndex(rowTop => rowTop >= top + height + MARGIN);
  return [first, end < 0 ? tops.length : end] as const;
}

const Scroller = styled.div`
  flex: 1;
  min-height: 0;
  overflow-y: auto;
  scrollbar-width: none;
`;

const List = styled.ul`
  list-style: none;
  margin: 0;
  padding: 0;
  position: relative;
`;

const Place = styled.li`
  inset-inline-start: 0;
  position: absolute;
  inset-inline-end: 0;
`;
