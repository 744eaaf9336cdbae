/** Draws one icon of the registry. Icons are mute: what they stand in has the name for screen readers. */
import { styled } from 'styled-components';
import type { IconSize, MivraIconType } from '../../state/look';
import { toPixels } from './icon-size';
import { icons } from './icons';

type Icons = typeof icons;

declare module '../../state/look' {
  interface IconRegistry extends Icons {}
}

/** Generated entries have one path each and no ratio; a drawing may need more. */
interface IconEntry {
  readonly path: string | readonly string[];
  readonly viewBox: string;
  /** Width over height, if it isn't 1. */
  readonly ratio?: number;
}

export interface MivraIconProps {
  readonly iconType: MivraIconType;
  readonly iconSize?: IconSize;
  /** The colour of the text around it, if none is given. */
  readonly iconColor?: string;
  /** In degrees. */
  readonly iconRotation?: number;
  readonly fillRule?: 'evenodd' | 'nonzero' | 'inherit';
  readonly clipRule?: 'evenodd' | 'nonzero' | 'inherit';
}

export function MivraIcon(props: MivraIconProps) {
  const { iconType, iconColor, fillRule, clipRule, iconRotation } = props;
  const { path, viewBox, ratio }: IconEntry = icons[iconType];
  const height = toPixels(props.iconSize);
  const paths = typeof path === 'string' ? [path] : path;
  return (
    <Drawing
      aria-hidden="true"
      className={pointsAside(props) ? 'points-aside' : undefined}
      viewBox={viewBox}
      width={height * (ratio || 1)}
      height={height}
      style={{ transform: iconRotation ? `rotate(${iconRotation}deg)` : undefined }}
    >
      {paths.map(d => (
        <path
          key={d}
          d={d}
          fill={iconColor}
          fillRule={fillRule}
          clipRule={fillRule && (clipRule ?? 'inherit')}
        />
      ))}
    </Drawing>
  );
}

/** Forth or back: languages that run from right to left have it the other way. */
const pointsAside = ({ iconType, iconRotation = 0 }: MivraIconProps) =>
  ASIDE.has(iconType) || (iconType === 'chevron' && iconRotation % 180 !== 0);

const ASIDE = new Set<MivraIconType>(['forwardArrow', 'KeyboardBackspaceArrow', 'reply', 'send']);

const Drawing = styled.svg`
  display: block;
  fill: currentColor;
  flex: none;
`;
