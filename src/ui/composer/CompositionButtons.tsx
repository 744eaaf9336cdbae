/** The buttons around the text that is written. */
import { styled } from 'styled-components';
import { MivraIconButton } from '../icons';

export function SendMessageButton({ onClick }: { readonly onClick: () => void }) {
  return (
    <Send>
      <MivraIconButton
        iconType="send"
        iconSize={30}
        aria-label={i18n('send')}
        dataTestId="send-message-button"
        onClick={onClick}
      />
    </Send>
  );
}

const Send = styled.span`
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
