/** Tells rows when they come into view and when they leave it. One observer serves all of them. */
import { throttle } from '../../core/rate-limits';

const MIN_SHARE = 0.8;
/** A row that is taller than the list can never show most of itself: it is in view when it fills this much of the window. */
const MIN_SHARE_OF_WINDOW = 0.5;

const REPORT_INTERVAL_MS = 100;

type Listener = (isInView: boolean) => void;

const listeners = new Map<Element, Listener>();
const lastReports = new Map<Element, boolean>();
const changes = new Map<Element, boolean>();
let observer: IntersectionObserver | undefined;

/** The first report comes soon, whatever it says. Gives the function that ends it. */
export function observeRow(row: Element, listener: Listener): () => void {
  observer ??= new IntersectionObserver(noteChanges, {
    threshold: Array.from({ length: 21 }, (_, step) => step / 20),
  });
  listeners.set(row, listener);
  observer.observe(row);
  return () => {
    observer?.unobserve(row);
    for (const rows of [listeners, lastReports, changes]) {
      rows.delete(row);
    }
  };
}

function noteChanges(entries: readonly IntersectionObserverEntry[]): void {
  for (const entry of entries) {
    changes.set(entry.target, isInView(entry));
  }
  reportChanges();
}

function isInView({
  intersectionRatio,
  intersectionRect,
  rootBounds,
}: IntersectionObserverEntry): boolean {
  return (
    intersectionRatio >= MIN_SHARE ||
    intersectionRect.height >=
      (rootBounds?.height ?? Number.POSITIVE_INFINITY) * MIN_SHARE_OF_WINDOW
  );
}

const reportChanges = throttle(() => {
  const reported = [...changes];
  changes.clear();
  for (const [row, isNowInView] of reported) {
    if (lastReports.get(row) !== isNowInView) {
      lastReports.set(row, isNowInView);
      listeners.get(row)?.(isNowInView);
    }
  }
}, REPORT_INTERVAL_MS);
