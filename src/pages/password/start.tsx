/** Shows the password prompt. */
import { FirstScreen } from '../FirstScreen';
import { renderRoot } from '../render-root';
import { MivraPasswordPrompt } from './PasswordPrompt';

renderRoot(
  <FirstScreen>
    <MivraPasswordPrompt />
  </FirstScreen>,
);
