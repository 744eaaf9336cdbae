/** A box that is laid out by its properties. They are CSS values. */
import type { CSSProperties } from 'react';
import { styled } from 'styled-components';

/** What a property sets that is missing, empty or 0. */
const DEFAULTS = {
  justifyContent: 'flex-start',
  flexDirection: 'row',
  flexGrow: '0',
  flexBasis: 'auto',
  flexShrink: '1',
  flexWrap: 'nowrap',
  // After the three that it decides over: `flexGrow` alone doesn't let a box grow.
  flex: '0 1 auto',
  alignItems: 'stretch',
  margin: '0',
  padding: '0',
  width: 'auto',
  height: 'auto',
  maxWidth: 'none',
  cursor: 'default',
} satisfies CSSProperties;

type LayoutProp = keyof typeof DEFAULTS;

export interface FlexProps extends Readonly<Pick<CSSProperties, LayoutProp>> {
  /** A plain block without it. */
  readonly container?: boolean;
}

export const Flex = styled.div.withConfig({
  shouldForwardProp: name => name !== 'container' && !(name in DEFAULTS),
})<FlexProps>(props => ({
  display: props.container ? 'flex' : 'block',
  ...Object.fromEntries(
    Object.entries(DEFAULTS).map(([name, value]) => [name, props[name as LayoutProp] || value]),
  ),
}));
