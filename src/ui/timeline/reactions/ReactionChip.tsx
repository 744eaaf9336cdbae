/** An emoji, with the number of those who chose it if there are several. */
import type { ComponentPropsWithoutRef } from 'react';
import { styled } from 'styled-components';
import { abbreviateNumber } from '../../../core/abbreviate-number';
import { nativeEmojiData } from '../../../core/emoji';

interface Props extends ComponentPropsWithoutRef<'button'> {
  readonly emoji: string;
  readonly count: number;
  /** Who chose it, for those who cannot see the balloon. */
  readonly description?: string;
}

export const ReactionChip = ({ emoji, count, description, ...rest }: Props) => (
  <Chip type="button" aria-description={description} {...rest}>
    <span role="img" aria-label={nativeEmojiData?.ariaLabels.get(emoji) ?? emoji}>
      {emoji}
    </span>
    {count > 1 && `\u00a0\u00a0${abbreviateNumber(count)}`}
  </Chip>
);

const Chip = styled.button`
  background: var(--color-emoji-panel-bg);
  border: 1px solid var(--color-mivra-border);
  border-radius: 15px;
  cursor: pointer;
  flex: none;
  height: 30px;
  line-height: 1;
  padding: 0 10px;
  transition: background-color var(--default-duration);

  &:hover {
    background: var(--color-reaction-hover-bg);
  }
`;
