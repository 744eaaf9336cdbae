/** The logo mark above the product's name. */
import { LogoMark, LogoName } from './logo-parts';

export const MivraLogo = () => (
  <svg width="46" height="46" viewBox="0 0 46 46" role="img" aria-label="Mivra">
    <LogoMark transform="translate(8 1) scale(0.625)" />
    <LogoName transform="translate(-12.19 35) scale(0.17)" />
  </svg>
);
