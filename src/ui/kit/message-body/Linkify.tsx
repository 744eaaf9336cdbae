/** Makes links clickable. Markup that a link stands in would be torn by it, so it is drawn here, too. */
import { Fragment, type ReactNode } from 'react';
import { escapeHtml } from '../../../core/escape-html';
import { type FoundLink, isLinkSneaky, locateLinks } from '../../../core/links';
import { copyBodyToClipboard } from '../../../messaging/actions/copy-text';
import { send } from '../../../shell/page/connection';
import { askToConfirm } from '../../../state/confirmation';
import { MivraButtonColor } from '../../../state/look';
import { WebLink } from '../WebLink';
import { drawList } from './block-markup';
import type { RenderedText, TextRenderer } from './text-renderer';

const BULLET_BEFORE = /(?:^|\n)([-*]\s+)$/;
const NUMBER_BEFORE = /(?:^|\n)((\d+)\.\s+)$/;
/** Each with the element that it stands for. */
const MARKERS = [
  ['*', 'strong'],
  ['_', 'em'],
  ['~', 'del'],
] as const;

interface Props extends Omit<RenderedText, 'key'> {
  readonly renderNonLink: TextRenderer;
}

export function Linkify({ text, renderNonLink, isGroup, isConvoListItem }: Props) {
  const drawText: DrawText = (piece, key) =>
    piece && (
      <Fragment key={key}>{renderNonLink({ text: piece, key, isGroup, isConvoListItem })}</Fragment>
    );
  const parts: ReactNode[] = [];
  let position = 0;
  for (const link of locateLinks(text)) {
    const before = text.slice(position, link.start);
    const taken =
      drawInList(before, link, drawText) ??
      drawInMarkers(before, link, text.charAt(link.end), drawText);
    if (taken) {
      parts.push(drawText(before.slice(0, taken.start), position), taken.element);
    } else {
      parts.push(drawText(before, position), drawLink(link, drawText));
    }
    position = link.end + (taken?.consumed ?? 0);
  }
  parts.push(drawText(text.slice(position), position));
  return parts;
}

type DrawText = (text: string, key: number) => ReactNode;

interface Taken {
  /** Where in the text before the link its markup begins. */
  readonly start: number;
  readonly element: ReactNode;
  /** Characters behind the link that belong to it. */
  readonly consumed: number;
}

function drawInList(before: string, link: FoundLink, drawText: DrawText): Taken | undefined {
  const numbered = NUMBER_BEFORE.exec(before);
  const [, marker] = numbered ?? BULLET_BEFORE.exec(before) ?? [];
  if (marker === undefined) {
    return undefined;
  }
  const start = numbered ? Number(numbered[2]) : undefined;
  const list = drawList({ start, items: [drawLink(link, drawText)] });
  return {
    start: before.length - marker.length,
    element: <Fragment key={link.start}>{list}</Fragment>,
    consumed: 0,
  };
}

function drawInMarkers(
  before: string,
  link: FoundLink,
  next: string,
  drawText: DrawText,
): Taken | undefined {
  const [marker, Element] = MARKERS.find(([character]) => character === next) ?? [];
  const start = marker ? before.lastIndexOf(marker) : -1;
  if (!Element || start < 0 || /[\n\r\u2028\u2029]/.test(before.slice(0, start))) {
    return undefined;
  }
  const inside = before.slice(start + 1) + link.text;
  return {
    start,
    element: <Element key={link.start}>{drawLinks(inside, drawText)}</Element>,
    consumed: 1,
  };
}

function drawLinks(text: string, drawText: DrawText): ReactNode[] {
  let position = 0;
  const parts = locateLinks(text).flatMap(link => {
    const before = drawText(text.slice(position, link.start), position);
    position = link.end;
    return [before, drawLink(link, drawText)];
  });
  return [...parts, drawText(text.slice(position), position)];
}

function drawLink({ start, text, url }: FoundLink, drawText: DrawText): ReactNode {
  return /^https?:/i.test(url) && !isLinkSneaky(url) ? (
    <WebLink key={start} onOpen={() => askToOpen(url)}>
      {text}
    </WebLink>
  ) : (
    drawText(text, start)
  );
}

function askToOpen(url: string): void {
  askToConfirm({
    title: i18n('linkVisitWarningTitle'),
    message: i18n('linkVisitWarningMessage', escapeHtml(url)),
    iconShow: true,
    mivraIcon: 'openLink',
    showExitIcon: true,
    okText: i18n('openLink'),
    okTheme: MivraButtonColor.Primary,
    okIcon: { icon: 'openLinkBtn', size: 20 },
    onClickOk: () => send('openExternal', url),
    cancelText: i18n('editMenuCopy'),
    cancelIcon: { icon: 'copy', size: 20 },
    onClickCancel: () => copyBodyToClipboard(url),
  });
}
