/** Opens a bar with the emoji that the user reacted with last. */
import { sendMessageReaction } from '../../../messaging/conversations/reactions';
import { MivraIcon } from '../../icons';
import { HoverButton } from '../bubble/HoverButton';
import { MessageReactBar } from './MessageReactBar';

interface Props {
  readonly messageId: string;
  readonly isIncoming: boolean;
  readonly isOpen: boolean;
  readonly setIsOpen: (isOpen: boolean) => void;
  /** The user has chosen. */
  readonly onDone: () => void;
  readonly onShowAll: (button: Element) => void;
}

export function RecentReacts({ messageId, isIncoming, isOpen, setIsOpen, ...on }: Props) {
  return (
    <>
      <HoverButton
        type="button"
        aria-label={i18n('react')}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <MivraIcon iconType="smileyEmoji" iconSize={20} />
      </HoverButton>
      {isOpen && (
        <MessageReactBar
          isIncoming={isIncoming}
          action={emoji => {
            sendMessageReaction(messageId, emoji);
            on.onDone();
          }}
          additionalAction={on.onShowAll}
        />
      )}
    </>
  );
}
