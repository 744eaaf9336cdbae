/** Text blocks and the empty space between things. */
import { type ComponentPropsWithoutRef, type ReactNode, useRef } from 'react';
import { css, styled } from 'styled-components';
import { useFocusMount } from '../../state/view-hooks';

interface TextProps extends Omit<ComponentPropsWithoutRef<'div'>, 'children'> {
  readonly text?: ReactNode;
  readonly subtle?: boolean;
  readonly maxWidth?: string;
  readonly padding?: string;
  readonly textAlign?: 'center' | 'left' | 'right' | 'start' | 'end';
  /** One line, cut with an ellipsis. */
  readonly ellipsisOverflow?: boolean;
}

export function Text({
  text,
  subtle,
  maxWidth,
  padding,
  textAlign,
  ellipsisOverflow,
  style,
  ...rest
}: TextProps) {
  return (
    <TextBlock
      // Else one that runs the other way than the window would lose its beginning.
      dir={ellipsisOverflow ? 'auto' : undefined}
      {...rest}
      style={{ maxWidth, padding, textAlign, ...style }}
      $isSubtle={subtle}
      $isOneLine={ellipsisOverflow}
    >
      {text}
    </TextBlock>
  );
}

interface H3Props extends Omit<ComponentPropsWithoutRef<'div'>, 'children'> {
  readonly text: ReactNode;
}

export const H3 = ({ text, ...rest }: H3Props) => <Heading {...rest}>{text}</Heading>;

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

const TextBlock = styled.div<{ $isSubtle?: boolean; $isOneLine?: boolean }>`
  color: var(${({ $isSubtle }) => ($isSubtle ? '--color-text-subtle' : '--color-text')});
  transition: color var(--default-duration);
  ${({ $isOneLine }) => $isOneLine && oneLine}
`;

const Heading = styled.div`
  font-size: var(--font-size-md);
  font-weight: 700;
  transition: color var(--default-duration);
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

function spacer(margin: string) {
  return styled.div`
    flex: none;
    height: var(${margin});
    width: var(${margin});
  `;
}

export const SpacerLG = spacer('--margins-lg');
export const SpacerMD = spacer('--margins-md');
export const SpacerSM = spacer('--margins-sm');
export const SpacerXS = spacer('--margins-xs');
