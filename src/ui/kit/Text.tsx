/** Text blocks and the empty space between things. */
import { type ReactNode, useRef } from 'react';
import { css, styled } from 'styled-components';
import { useFocusMount } from '../../state/view-hooks';

const HOLDS_ID = /\(\w*\.\.\.[\da-f]+\)|[\da-f]{64}/;

/** The style of a name, where names begin with capitals: an id in its place stays as it is. */
export const keepId = (name = '') =>
  HOLDS_ID.test(name) ? ({ textTransform: 'none' } as const) : undefined;

export const oneLine = css`
  overflow: hidden;
  /* A name that runs from right to left stands where the others do. */
  text-align: -webkit-match-parent;
  text-overflow: ellipsis;
  white-space: nowrap;

  /* A name in it ends where it does itself, whichever way it runs. */
  > [dir='auto']:only-child {
    display: block;
    overflow: hidden;
    text-overflow: ellipsis;
  }
`;

/** Ends in an ellipsis where two lines are not enough. */
export const twoLines = css`
  -webkit-box-orient: vertical;
  display: -webkit-box;
  -webkit-line-clamp: 2;
  overflow: hidden;
  overflow-wrap: anywhere;
  text-align: -webkit-match-parent;
`;

/** Of what has just taken the place of something else: the keyboard goes on from here. */
export function NewHeading({ as: Level = 'h3', children }: NewHeadingProps) {
  const heading = useRef<HTMLHeadingElement>(null);
  useFocusMount(heading, true);
  return (
    <Level ref={heading} tabIndex={-1} style={{ outline: 0 }}>
      {children}
    </Level>
  );
}

interface NewHeadingProps {
  readonly as?: 'h2' | 'h3';
  readonly children: ReactNode;
}

export const SpacerLG = styled.div`
  flex: none;
  height: var(--margins-lg);
  width: var(--margins-lg);
`;
