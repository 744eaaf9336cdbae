/** Draws a text line by line, or all on one in a preview. Lists stand on lines of their own already. */
import { Fragment } from 'react';
import { AddMentions } from './AddMentions';
import { FENCE, isListLine, renderMarkdownBlocks } from './block-markup';
import type { RenderedText, TextRenderer } from './text-renderer';

interface Props extends Omit<RenderedText, 'key'> {
  readonly renderNonNewLine: TextRenderer;
}

export function AddNewLines({ text, renderNonNewLine, isGroup, isConvoListItem }: Props) {
  const lines = text.split('\n');
  return lines.map((line, index) => {
    const isLast = index === lines.length - 1;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a text have no other
      <Fragment key={index}>
        {renderNonNewLine({ text: line, key: index, isGroup, isConvoListItem })}
        {!isLast &&
          !isListLine(line) &&
          !isListLine(lines[index + 1]) &&
          (isConvoListItem ? ' ' : <br />)}
      </Fragment>
    );
  });
}

const renderBlocks: TextRenderer = ({ text, isConvoListItem }) =>
  renderMarkdownBlocks(text, isConvoListItem);

const renderFormattedFirst: TextRenderer = ({ text, isGroup, isConvoListItem }) => (
  <AddMentions
    text={text}
    isGroup={isGroup}
    renderOther={props =>
      // A blank between two mentions is no blank line.
      props.text.trim() || props.text === text
        ? renderBlocks({ ...props, isConvoListItem })
        : props.text
    }
  />
);

/** A block of code spans lines: a text that opens one is taken as a whole. */
export const renderNewLines: TextRenderer = ({ text, key, isGroup, isConvoListItem }) =>
  !isConvoListItem && text.includes(FENCE) ? (
    <Fragment key={key}>{renderMarkdownBlocks(text)}</Fragment>
  ) : (
    <AddNewLines
      key={key}
      {...{ text, isGroup, isConvoListItem }}
      renderNonNewLine={isGroup ? renderFormattedFirst : renderBlocks}
    />
  );
