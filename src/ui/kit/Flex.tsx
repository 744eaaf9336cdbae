/** A box that is laid out by its properties. They are CSS values. */
import type { CSSProperties } from 'react';
import { styled } from 'styled-components';

export interface FlexProps {
  /** A plain block without it. */
  readonly container?: boolean;
  readonly justifyContent?: CSSProperties['justifyContent'];
  readonly flexDirection?: CSSProperties['flexDirection'];
  readonly flexGrow?: number | string;
  readonly flexBasis?: string;
  readonly flexShrink?: number | string;
  readonly flexWrap?: CSSProperties['flexWrap'];
  /** Decides over growth, shrinking and base size: `flexGrow` alone doesn't let a box grow. */
  readonly flex?: string;
  readonly alignItems?: CSSProperties['alignItems'];
  readonly margin?: string;
  readonly padding?: string;
  readonly width?: string;
  readonly height?: string;
  readonly maxWidth?: string;
  readonly cursor?: string;
}

const LAYOUT_PROPS = new Set([
  'container',
  'justifyContent',
  'flexDirection',
  'flexGrow',
  'flexBasis',
  'flexShrink',
  'flexWrap',
  'flex',
  'alignItems',
  'margin',
  'padding',
  'width',
  'height',
  'maxWidth',
  'cursor',
]);

export const Flex = styled.div.withConfig({
  shouldForwardProp: name => !LAYOUT_PROPS.has(name),
})<FlexProps>`
  display: ${props => (props.container ? 'flex' : 'block')};
  justify-content: ${props => props.justifyContent || 'flex-start'};
  flex-direction: ${props => props.flexDirection || 'row'};
  flex-grow: ${props => props.flexGrow || '0'};
  flex-basis: ${props => props.flexBasis || 'auto'};
  flex-shrink: ${props => props.flexShrink || '1'};
  flex-wrap: ${props => props.flexWrap || 'nowrap'};
  flex: ${props => props.flex || '0 1 auto'};
  align-items: ${props => props.alignItems || 'stretch'};
  margin: ${props => props.margin || '0'};
  padding: ${props => props.padding || '0'};
  width: ${props => props.width || 'auto'};
  height: ${props => props.height || 'auto'};
  max-width: ${props => props.maxWidth || 'none'};
  cursor: ${props => props.cursor || 'default'};
`;
