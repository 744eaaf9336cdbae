/**
 * Keeps in its place what the reader has in view, whatever comes, goes or grows around it. The browser does so by itself,
 * also while it scrolls, but not at the very top, nor when the message goes whose place it watches. Whoever is at the end
 * stays there.
 */
import { Component, type ReactNode } from 'react';
import { getWindowZoom } from '../../kit/window-zoom';
import {
  followEnd,
  getPlace,
  hasReaderMoved,
  isReaderAtEnd,
  notePlace,
  scrollToEnd,
} from './reader-place';
import { messageContainerDomID, topOf } from './scroll-to-row';

interface Props {
  /** Whoever is at the end of the loaded messages goes on from there when newer ones are loaded. */
  readonly isNewerPageDue: boolean;
  readonly children: ReactNode;
}

/** The messages in view, newest first, and where they stand. */
type View = readonly { readonly row: Element; readonly box: DOMRect }[];

export class KeepPlace extends Component<Props> {
  private list = document.body;
  private readonly observer = new ResizeObserver(() => followEnd(this.list));

  override componentDidMount() {
    this.list = document.getElementById(messageContainerDomID) ?? this.list;
    for (const element of [this.list, ...this.list.children]) {
      this.observer.observe(element);
    }
    scrollToEnd(this.list);
  }

  override componentWillUnmount() {
    this.observer.disconnect();
  }

  override getSnapshotBeforeUpdate() {
    if (hasReaderMoved(this.list)) {
      // The browser tells of it with the next frame only.
      notePlace(this.list);
    }
    return { place: getPlace(this.list), view: findInView(this.list) };
  }

  override componentDidUpdate(
    _props: Props,
    _state: unknown,
    { place, view }: ReturnType<KeepPlace['getSnapshotBeforeUpdate']>,
  ) {
    if (getPlace(this.list) !== place) {
      // A message has brought itself into view.
      return;
    }
    if (isReaderAtEnd(this.list) && !this.props.isNewerPageDue) {
      scrollToEnd(this.list);
    } else {
      restore(this.list, view);
    }
  }

  override render() {
    return this.props.children;
  }
}

function findInView(list: HTMLElement): View {
  const { top, bottom } = list.getBoundingClientRect();
  return [...list.querySelectorAll('article')]
    .map(row => ({ row, box: row.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom > top && box.top < bottom);
}

function restore(list: HTMLElement, view: View): void {
  const kept = view.find(({ row }) => row.isConnected);
  const distance = kept ? (topOf(kept.row) - kept.box.top) / getWindowZoom() : 0;
  // Positions are not exact, and the browser would end a scrolling that is under way.
  if (Math.abs(distance) > 1) {
    list.scrollBy(0, distance);
  }
  notePlace(list);
}
