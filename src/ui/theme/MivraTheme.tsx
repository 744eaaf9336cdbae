/** Puts the palette of the current theme on the document, where all style rules find it. */
import { type ReactNode, useLayoutEffect } from 'react';
import { createGlobalStyle } from 'styled-components';
import './fonts.css';
import {
  MIVRA_CLASSIC_DARK_COLORS,
  MIVRA_CLASSIC_LIGHT_COLORS,
  MIVRA_THEME_GLOBALS,
  type Palette,
} from './palettes';

function declareCSSVariables(variables: Readonly<Record<string, string>>): string {
  return Object.entries(variables)
    .map(([name, value]) => `${name}: ${value};\n`)
    .join('');
}

function switchMivraTheme(colors: Palette): void {
  for (const [name, value] of Object.entries(colors)) {
    document.documentElement.style.setProperty(name, value);
  }
}

const MivraGlobalStyles = createGlobalStyle`
  html {
    ${declareCSSVariables(MIVRA_THEME_GLOBALS)}
  }

  /* Select all takes messages, not what stands around them. Other texts that people take along say so themselves. */
  body {
    user-select: none;
  }
  code,
  textarea:disabled {
    user-select: text;
  }
`;

interface Props {
  /** Any other name than "dark" is the light theme. */
  readonly mode?: string;
  readonly children: ReactNode;
}

export function MivraTheme({ mode = 'dark', children }: Props) {
  const isDark = mode === 'dark';
  // Before the browser paints: the other theme must not flash up.
  useLayoutEffect(() => {
    switchMivraTheme(isDark ? MIVRA_CLASSIC_DARK_COLORS : MIVRA_CLASSIC_LIGHT_COLORS);
    // For what differs beyond the palette: the stylesheets' own colours, scroll bars and native controls.
    document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
  }, [isDark]);

  return (
    <>
      <MivraGlobalStyles />
      {children}
    </>
  );
}
