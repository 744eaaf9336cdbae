/** A reaction under a bubble. While the pointer is on it, a balloon names those who chose it. */
import { styled } from 'styled-components';
import type { ReactionSummary } from '../../../data/message-record';
import { ReactionChip } from './ReactionChip';
import { ReactionPopup, useSendersText } from './ReactionPopup';

interface Props {
  readonly emoji: string;
  readonly details: ReactionSummary;
  readonly isIncoming: boolean;
  readonly onClick: () => void;
  readonly isPopupOpen: boolean;
  readonly onOpenPopup: () => void;
  /** Only groups have a list behind the balloon. */
  readonly onPopupClick?: () => void;
}

export function Reaction({ emoji, details, isIncoming, isPopupOpen, ...on }: Props) {
  const senders = Object.keys(details.senders);
  const description = useSendersText(senders);
  return (
    <Place onMouseEnter={on.onOpenPopup}>
      <ReactionChip
        emoji={emoji}
        count={details.count}
        description={description}
        onClick={on.onClick}
        onFocus={({ currentTarget }) => currentTarget.matches(':focus-visible') && on.onOpenPopup()}
      />
      {isPopupOpen && (
        <ReactionPopup
          emoji={emoji}
          senders={senders}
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
