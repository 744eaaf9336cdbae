/** The first step: a new account, or one from its recovery phrase. */
import { styled } from 'styled-components';
import { send } from '../../shell/page/connection';
import { ChatwithTxtIcon } from '../icons/pictures/ChatwithTxtIcon';
import { MivraButtonColor } from '../kit/MivraButton';
import { WebLink } from '../kit/WebLink';
import { Paragraph, Stack, WideButton } from './layout';

interface Props {
  /** Each network has its own terms, or none. */
  readonly termsUrl: string;
  readonly onCreate: () => void;
  readonly onRestore: () => void;
}

export function Welcome({ termsUrl, onCreate, onRestore }: Props) {
  return (
    <Stack>
      <AccentText />
      <WideButton text={i18n('createAccount')} onClick={onCreate} />
      <WideButton
        buttonColor={MivraButtonColor.Secondary}
        text={i18n('signIn')}
        onClick={onRestore}
      />
      {termsUrl && (
        <Terms onOpen={() => send('openExternal', termsUrl)}>{i18n('termsAndConditions')}</Terms>
      )}
    </Stack>
  );
}

function AccentText() {
  return (
    <>
      <WordMark>
        <ChatwithTxtIcon />
      </WordMark>
      <h1>
        <bdi>
          Hello,
          <br />
          Welcome Back!
        </bdi>
      </h1>
      <Paragraph>
        <bdi>Welcome to Mivra, your private haven for seamless communication and connection.</bdi>
      </Paragraph>
    </>
  );
}

const WordMark = styled.div`
  filter: var(--filter-mivra-text);
  margin-bottom: 20px;

  svg {
    display: block;
    height: 44px;
    width: 222px;
  }
`;

const Terms = styled(WebLink)`
  align-self: center;
  color: var(--color-text-subtle);
  font-size: 13px;
`;
