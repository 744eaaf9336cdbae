/** Parts what was shared by how long ago that was, for a gallery with headings. All days are those of UTC. */
import { DURATION } from '../../../core/constants';
import type { MediaItem } from '../../../state/conversations';

export type MediaSection = {
  /** Newest first. */
  readonly mediaItems: readonly MediaItem[];
} & (
  | { readonly type: 'today' | 'yesterday' | 'thisWeek' | 'thisMonth' }
  /** The months count from 0. */
  | { readonly type: 'yearMonth'; readonly year: number; readonly month: number }
);

/** Only those that hold something, newest first. */
export function groupMediaItemsByDate(
  referenceTime: number,
  items: readonly MediaItem[],
): MediaSection[] {
  const starts = findStarts(referenceTime);
  const sections = new Map<string, MediaSection & { mediaItems: MediaItem[] }>();
  for (const item of items.toSorted(
    (one, other) => other.messageTimestamp - one.messageTimestamp,
  )) {
    const { messageTimestamp } = item;
    const date = new Date(messageTimestamp);
    const [year, month] = [date.getUTCFullYear(), date.getUTCMonth()];
    const recent = starts.find(({ start }) => messageTimestamp > start)?.type;
    const key = recent ?? `${year}-${month}`;
    const section = sections.get(key);
    if (section) {
      section.mediaItems.push(item);
    } else {
      const mediaItems = [item];
      sections.set(
        key,
        recent ? { type: recent, mediaItems } : { type: 'yearMonth', year, month, mediaItems },
      );
    }
  }
  return [...sections.values()];
}

/** The latest first: what belongs to several counts for the first of them. */
function findStarts(referenceTime: number) {
  const date = new Date(referenceTime);
  const today = date.setUTCHours(0, 0, 0, 0);
  const daysSinceMonday = (date.getUTCDay() + 6) % 7;
  return [
    { type: 'today', start: today },
    { type: 'yesterday', start: today - DURATION.DAYS },
    { type: 'thisWeek', start: today - daysSinceMonday * DURATION.DAYS },
    { type: 'thisMonth', start: date.setUTCDate(1) },
  ] as const;
}
