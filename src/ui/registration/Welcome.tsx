/** The first step: a new account, or one from its recovery phrase. */
import { styled } from 'styled-components';
import { requestSync } from '../../shell/page/connection';
import { ChatwithTxtIcon } from '../icons/pictures/ChatwithTxtIcon';
import { MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { Paragraph, Stack, WideButton } from './layout';

interface Props {
  readonly onCreate: () => void;
  readonly onRestore: () => void;
}

export function Welcome({ onCreate, onRestore }: Props) {
  return (
    <Stack>
      <AccentText />
      <WideButton
        buttonType={MivraButtonType.Brand}
        text={i18n('createAccount')}
        onClick={onCreate}
      />
      <WideButton
        buttonType={MivraButtonType.Brand}
        buttonColor={MivraButtonColor.Secondary}
        text={i18n('signIn')}
        onClick={onRestore}
      />
      <TermsAndConditions />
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
        Hello,
        <br />
        Welcome Back!
      </h1>
      <Paragraph>
        Welcome to Mivra, your private haven for seamless communication and connection.
      </Paragraph>
    </>
  );
}

/** Each network has its own, or none. */
function TermsAndConditions() {
  const { terms } = requestSync('getNetwork').links;
  return terms && <Terms href={terms}>{i18n('termsAndConditions')}</Terms>;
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

const Terms = styled.a`
  align-self: center;
  color: var(--color-text-subtle);
  font-size: 13px;
  text-underline-offset: 3px;
`;
