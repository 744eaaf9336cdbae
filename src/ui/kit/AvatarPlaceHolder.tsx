/** The figure that stands for a conversation without a picture. Its colours follow from the id alone. */
import { useEffect, useId, useState } from 'react';
import { styled } from 'styled-components';
import { toHex } from '../../core/encoding';

/** `bgColor` fills the background, `bodyColor` the figure. */
export const avatarPlaceholderColors = [
  { bgColor: '#9A58CD', bodyColor: '#623882' },
  { bgColor: '#A9D1FD', bodyColor: '#3C7ABD' },
  { bgColor: '#FFE5A6', bodyColor: '#BA8555' },
  { bgColor: '#CE413B', bodyColor: '#802A2A' },
] as const;

/** By id. Other screens colour things like the placeholder: they take 0 for an id that has none yet. */
export const cachedHashes = new Map<string, number>();

const HASH_DIGITS = 12;

interface Props {
  readonly pubkey: string;
  /** Pixels. */
  readonly diameter: number;
  readonly isGroup?: boolean;
}

export function AvatarPlaceHolder({ pubkey, diameter, isGroup }: Props) {
  const hash = useHash(pubkey);
  const size = { height: diameter, width: diameter };
  if (!hash) {
    return <GreySquare style={size} />;
  }
  const colors = avatarPlaceholderColors[hash % avatarPlaceholderColors.length];
  return (
    <Square style={size} data-testid="avatar-placeholder">
      <svg viewBox="0 0 60 60" aria-hidden="true">
        {isGroup ? <GroupFigure {...colors} /> : <PersonFigure {...colors} />}
      </svg>
    </Square>
  );
}

/** Nothing until it is known. */
export function useHash(id: string): number | undefined {
  const hash = cachedHashes.get(id);
  const [, redraw] = useState(0);
  useEffect(() => {
    // Not what is cached by now, but what was when this was drawn: another placeholder may have been faster.
    if (!id || hash) {
      return;
    }
    let isCurrent = true;
    hashOf(id).then(found => {
      if (isCurrent) {
        cachedHashes.set(id, found);
        redraw(found);
      }
    });
    return () => {
      isCurrent = false;
    };
  }, [id, hash]);
  return hash;
}

async function hashOf(id: string): Promise<number> {
  const digest = await crypto.subtle.digest('SHA-512', new TextEncoder().encode(id));
  return Number.parseInt(toHex(new Uint8Array(digest)).slice(0, HASH_DIGITS), 16);
}

interface Colors {
  readonly bgColor?: string;
  readonly bodyColor?: string;
}

function PersonFigure({ bgColor, bodyColor }: Colors) {
  // Ids are global in the window.
  const headColor = useId();
  return (
    <>
      <radialGradient id={headColor}>
        <stop stopColor="#FFBF91" />
        <stop offset="0.625" stopColor="#FFB077" />
        <stop offset="1" stopColor="#DD9561" />
      </radialGradient>
      <path fill={bgColor} d="M0 0h60v60H0z" />
      <circle cx="30" cy="21.75" r="8.75" fill={`url(#${headColor})`} />
      <path
        fill={bodyColor}
        d="M16 43.5c0-6 6-10 14-10s14 4 14 10a4 4 0 0 1-4 4H20a4 4 0 0 1-4-4z"
      />
    </>
  );
}

function GroupFigure({ bgColor, bodyColor }: Colors) {
  return (
    <>
      <rect fill={bgColor} width="60" height="60" rx="16" />
      <g fill={bodyColor}>
        <circle cx="23.54" cy="24.23" r="5.17" />
        <circle cx="37.75" cy="24.23" r="5.17" />
        <path d="M13.5 40.2c0-4.2 4.4-7.3 10-7.3 3 0 5.4.8 7.1 2.2 1.7-1.4 4.2-2.2 7.1-2.2 5.7 0 10 3.1 10 7.3a2.5 2.5 0 0 1-2.5 2.5H16a2.5 2.5 0 0 1-2.500-2.500z" />
      </g>
    </>
  );
}

const Square = styled.div`
  border-radius: 12px;
  overflow: hidden;

  svg {
    display: block;
    height: 100%;
    width: 100%;
  }
`;

const GreySquare = styled.div`
  background: color-mix(in srgb, var(--color-text) 12%, #0000);
  border-radius: 12px;
`;
