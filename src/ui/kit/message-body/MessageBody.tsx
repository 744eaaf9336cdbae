/** Draws a message text with its markup, links, mentions and emoji. It is stored and sent as plain text. */
import { type CSSProperties, Fragment } from 'react';
import { styled } from 'styled-components';
import { getEmojiSizeClass } from '../../../core/emoji';
import { useDisableDrag } from '../../../state/view-hooks';
import { oneLine } from '../Text';
import { renderNewLines } from './AddNewLines';
import { FENCE, renderMarkdownBlocks } from './block-markup';
import { Emojify } from './Emojify';
import { Linkify } from './Linkify';
import { codeBlockLook, inlineCodeLook, inlineItemLook, listLook, quoteLook } from './markup-look';
import type { TextRenderer } from './text-renderer';

interface Props {
  readonly text: string;
  /** Emoji keep the size of the text. */
  readonly disableJumbomoji?: boolean;
  readonly disableLinks?: boolean;
  readonly isGroup?: boolean;
  /** The one-line preview in a list of conversations. */
  readonly isConvoListItem?: boolean;
}

/** The shortest stretches from one fence to the next. The line after one begins by itself. */
const FENCED = /(```[\s\S]*?```)\n?/;

/** Many pages. */
const MAX_FORMATTED_LENGTH = 20_000;
/** Each may become an element. Anybody can send dozens of texts with thousands of them: the window would stand still. */
const PIECES = /[\n*_~`]|\.\w/g;
const MAX_PIECES = 500;

/** Longer texts are laid out once they come into view. */
const MAX_LENGTH_AHEAD = 2000;

function isTooMuchToFormat(text: string): boolean {
  if (text.length > MAX_FORMATTED_LENGTH) {
    return true;
  }
  const outsideOfCode = text.split(FENCED).filter((_, index) => index % 2 === 0);
  return (outsideOfCode.join('').match(PIECES)?.length ?? 0) > MAX_PIECES;
}

/** The height is a guess, until the browser knows it. */
const layOutLate = ({ length }: string): CSSProperties | undefined =>
  length > MAX_LENGTH_AHEAD
    ? { contentVisibility: 'auto', containIntrinsicSize: `auto 500px auto ${length / 3}px` }
    : undefined;

export function MessageBody({
  text,
  disableJumbomoji,
  disableLinks,
  isGroup,
  isConvoListItem,
}: Props) {
  const disableDrag = useDisableDrag();
  if (isTooMuchToFormat(text)) {
    return (
      <Body
        className="text-selectable"
        dir="auto"
        onDragStart={disableDrag}
        style={layOutLate(text)}
      >
        {text}
      </Body>
    );
  }
  const sizeClass = disableJumbomoji ? 'default' : getEmojiSizeClass(text);

  const renderEmoji: TextRenderer = ({ key, ...props }) => (
    <Emojify key={key} {...props} sizeClass={sizeClass} renderNonEmoji={renderNewLines} />
  );
  const renderPlain = (piece: string) => {
    const props = { text: piece, isGroup, isConvoListItem };
    return disableLinks ? renderEmoji(props) : <Linkify {...props} renderNonLink={renderEmoji} />;
  };

  const segments = isConvoListItem ? [text] : text.split(FENCED);
  return (
    <Body
      as={isConvoListItem ? 'span' : 'div'}
      className="text-selectable"
      dir="auto"
      onDragStart={disableDrag}
      style={layOutLate(text)}
    >
      {segments.map((segment, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the segments of a text have no other
        <Fragment key={index}>
          {index % 2 === 1 && segment.startsWith(FENCE)
            ? renderMarkdownBlocks(segment)
            : segment && renderPlain(segment)}
        </Fragment>
      ))}
    </Body>
  );
}

const Body = styled.div`
  overflow-wrap: anywhere;
  user-select: text;
  /* Whoever writes a table or a poem sees its blanks in the editor, too. */
  white-space: pre-wrap;

  .code-block {
    ${codeBlockLook}
    border-radius: 10px;
    margin: 6px 0;
    overflow-x: auto;
    white-space: pre-wrap;
  }

  .inline-code {
    ${inlineCodeLook}
    display: inline-block;
    opacity: 0.85;
  }

  .markdown-list {
    ${listLook}
  }

  .markdown-quote {
    ${quoteLook}
  }

  /* Turned round with the text that it stands in, an address could read as another one. */
  [role='link'] {
    direction: ltr;
    unicode-bidi: isolate;
  }

  .mention-profile-name {
    font-weight: 600;
    user-select: none;
  }

  .mention-profile-name-us {
    background: #ffc532;
    border-radius: 4px;
    color: #000;
    padding: 0 3px;
  }

  /* A block ends its line by itself. */
  .markdown-quote + br {
    display: none;
  }

  /* In a preview everything stands on its one line, which ends where the text does, whichever way that runs. */
  &:is(span) {
    display: block;
    ${oneLine}
    /* It may be a sentence of ours. Unlike dir="auto", this goes past the names that are isolated in it. */
    unicode-bidi: plaintext;

    .markdown-list,
    li {
      display: inline;
      list-style: none;
      padding: 0;
    }
    ${inlineItemLook}
  }
`;
