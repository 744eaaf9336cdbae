/** Shows the password prompt. */
import { renderRoot } from '../render-root';
import { MivraPasswordPrompt } from './PasswordPrompt';

renderRoot(<MivraPasswordPrompt />);
