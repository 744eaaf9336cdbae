/** The word mark: the logo mark and the product's name. */
import { LogoMark, LogoName } from './logo-parts';

export const ChatwithTxtIcon = () => (
  <svg width="288" height="57" viewBox="0 0 288 57" role="img" aria-label="Mivra">
    <LogoMark transform="scale(1.1875)" />
    <LogoName />
  </svg>
);
