/** The buttons around the text. */
import { styled } from 'styled-components';
import { MivraIconButton } from '../icons';
import { tooltip } from '../kit/TooltipHost';

interface Props {
  readonly onClick: (event: React.MouseEvent<HTMLElement>) => void;
}

export const AddStagedAttachmentButton = ({ onClick }: Props) => (
  <Small {...tooltip(i18n('attachment'))}>
    <MivraIconButton
      iconType="attachment"
      iconSize={24}
      aria-label={i18n('attachment')}
      onClick={onClick}
    />
  </Small>
);

export const ToggleEmojiButton = ({ isOpen, onClick }: Props & { readonly isOpen: boolean }) => (
  <MivraIconButton
    iconType="emoji"
    iconSize={24}
    iconColor={isOpen ? 'var(--green-word)' : undefined}
    padding="8px"
    aria-label={i18n('emoji')}
    aria-pressed={isOpen}
    onClick={onClick}
  />
);

export const SendMessageButton = ({ onClick }: Props) => (
  <Large>
    <MivraIconButton
      iconType="send"
      iconSize={30}
      aria-label={i18n('send')}
      dataTestId="send-message-button"
      onClick={onClick}
    />
  </Large>
);

const Small = styled.span`
  flex: none;
  line-height: 0;

  > button {
    border-radius: 14px;
    height: 60px;
    width: 44px;

    &:hover {
      background: var(--color-input-background);
    }
  }
`;

const Large = styled.span`
  flex: none;
  line-height: 0;

  > button {
    background: #0f8930;
    border-radius: 20px;
    color: #fff;
    height: 60px;
    width: 60px;
  }
`;
