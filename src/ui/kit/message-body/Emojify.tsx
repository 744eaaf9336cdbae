/** Gives a text the size that its emoji ask for. */
import type { EmojiSizeClass as SizeByEmoji } from '../../../core/emoji';
import type { RenderedText, TextRenderer } from './text-renderer';

export type EmojiSizeClass = SizeByEmoji | 'default';

/** Times the size of the text around it. */
const FACTORS: Readonly<Record<EmojiSizeClass, number>> = {
  jumbo: 2,
  large: 1.8,
  medium: 1.5,
  small: 1.1,
  default: 1,
};

interface Props extends Omit<RenderedText, 'key'> {
  readonly sizeClass: EmojiSizeClass;
  /** Without it the text is shown as it is, in the size around it. */
  readonly renderNonEmoji?: TextRenderer;
}

export function Emojify({ sizeClass, renderNonEmoji, ...props }: Props) {
  return renderNonEmoji ? (
    <span style={{ fontSize: `${FACTORS[sizeClass] ?? 1}em` }}>
      {renderNonEmoji({ ...props, key: 0 })}
    </span>
  ) : (
    props.text
  );
}
