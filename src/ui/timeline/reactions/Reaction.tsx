/** One emoji on a message, with the number of those who chose it. */
import { styled } from 'styled-components';
import { abbreviateNumber } from '../../../core/abbreviate-number';
import { nativeEmojiData } from '../../../core/emoji';
import type { ReactionSummary } from '../../../data/message-record';
import { ReactionPopup } from './ReactionPopup';

interface Props {
  readonly emoji: string;
  readonly details: ReactionSummary;
  readonly isIncoming: boolean;
  readonly onClick: () => void;
  /** The balloon with the names is open. */
  readonly isPopupOpen: boolean;
  readonly onOpenPopup: () => void;
  /** Only groups have a list behind the balloon. */
  readonly onPopupClick?: () => void;
}

export function Reaction({ emoji, details, isIncoming, isPopupOpen, ...on }: Props) {
  const { count, senders } = details;
  return (
    <Place onMouseEnter={on.onOpenPopup}>
      <Chip
        type="button"
        onClick={on.onClick}
        onFocus={({ currentTarget }) => currentTarget.matches(':focus-visible') && on.onOpenPopup()}
      >
        <span role="img" aria-label={nativeEmojiData?.ariaLabels[emoji]}>
          {emoji}
        </span>
        {count > 1 && `\u00a0\u00a0${abbreviateNumber(count)}`}
      </Chip>
      {isPopupOpen && (
        <ReactionPopup
          emoji={emoji}
          senders={Object.keys(senders)}
          isIncoming={isIncoming}
          onClick={on.onPopupClick}
        />
      )}
    </Place>
  );
}

const Place = styled.span`
  position: relative;
`;

const Chip = styled.button`
  background: var(--color-emoji-panel-bg);
  border: 1px solid var(--color-mivra-border);
  border-radius: 15px;
  cursor: pointer;
  height: 30px;
  line-height: 1;
  padding: 0 10px;
  transition: background-color var(--default-duration);

  &:hover {
    background: var(--color-reaction-hover-bg);
  }
`;
