/** Stands in the place of an empty window when the program cannot go on. */
import { styled } from 'styled-components';
import { send } from '../../shell/page/connection';
import { restart } from '../../shell/page/window-calls';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../../ui/kit/MivraButton';
import { MivraTheme } from '../../ui/theme/MivraTheme';

export function FailureScreen() {
  return (
    <MivraTheme mode={document.documentElement.dataset.theme}>
      <Column role="alert">
        <img src="images/mivra/mivra_logo.svg" width="80" height="80" alt="" />
        <h2>{i18n('programFailedTitle')}</h2>
        <p>{i18n('programFailed')}</p>
        <Buttons>
          <MivraButton
            buttonType={MivraButtonType.Medium}
            text={i18n('autoUpdateRestartButtonLabel')}
            onClick={restart}
          />
          <MivraButton
            buttonType={MivraButtonType.Medium}
            buttonColor={MivraButtonColor.Secondary}
            text={i18n('showDebugLog')}
            onClick={() => send('openDebugLog')}
          />
        </Buttons>
      </Column>
    </MivraTheme>
  );
}

const Column = styled.main`
  align-items: center;
  display: flex;
  flex-direction: column;
  gap: 16px;
  height: 100%;
  justify-content: center;
  padding: 20px 20px 10vh;
  text-align: center;

  p {
    color: var(--color-text-signIn);
    margin: 0;
    max-width: 440px;
  }
`;

const Buttons = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 15px;
  justify-content: center;
  margin-top: 10px;
`;
