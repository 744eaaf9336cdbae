/** Loading indicators. Without movement, for those who asked for none, they pulse. */
import { keyframes, styled } from 'styled-components';

interface MivraSpinnerProps {
  readonly loading: boolean;
}

/** Fills the place of what is to come. */
export function MivraSpinner({ loading }: MivraSpinnerProps) {
  if (!loading) {
    return null;
  }
  const isLight = document.documentElement.dataset.theme === 'light';
  const picture = isLight ? 'Loading__white_theme.gif' : 'Load_animation.gif';
  return (
    <Place role="status" aria-label={i18n('loading')}>
      <picture>
        <source media="(prefers-reduced-motion: reduce)" srcSet="images/mivra/mivra_logo.svg" />
        <img src={`images/mivra/${picture}`} width="150" height="150" alt="" />
      </picture>
    </Place>
  );
}

export function Spinner({ size }: { readonly size?: 'small' | 'normal' }) {
  const side = size === 'small' ? 24 : 56;
  const middle = side / 2;
  /** Of the middle of the band, which is 2 wide. */
  const radius = middle - 1;
  const startX = middle + radius * Math.cos(Math.PI / 6);
  const startY = middle - radius * Math.sin(Math.PI / 6);
  return (
    <Arc width={side} height={side} role="img" aria-label={i18n('loading')}>
      <path
        d={`M${startX} ${startY}A${radius} ${radius} 0 0 1 ${middle} ${middle + radius}`}
        fill="none"
        stroke="var(--blue-mark)"
        strokeWidth="2"
      />
    </Arc>
  );
}

const turn = keyframes`
  to { transform: rotate(360deg); }
`;
const pulse = keyframes`
  50% { opacity: 0.4; }
`;

const Place = styled.div`
  align-items: center;
  display: flex;
  justify-content: center;
  min-height: 50%;
  width: 100%;

  @media (prefers-reduced-motion: reduce) {
    img {
      animation: ${pulse} 3000ms infinite;
      padding: 45px;
    }
  }
`;

const Arc = styled.svg`
  animation: ${turn} 3000ms linear infinite;
  display: block;
  margin: 0 auto;

  @media (prefers-reduced-motion: reduce) {
    animation-name: ${pulse};
  }
`;
