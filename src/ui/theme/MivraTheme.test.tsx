import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { MivraTheme } from './MivraTheme';
import { MIVRA_CLASSIC_DARK_COLORS, MIVRA_CLASSIC_LIGHT_COLORS } from './palettes';

const read = (name: string) => document.documentElement.style.getPropertyValue(name);

test.each([
  [undefined, 'dark', MIVRA_CLASSIC_DARK_COLORS],
  ['light', 'light', MIVRA_CLASSIC_LIGHT_COLORS],
  ['dark', 'dark', MIVRA_CLASSIC_DARK_COLORS],
  ['ios', 'light', MIVRA_CLASSIC_LIGHT_COLORS],
])(
  'the mode %j puts every variable of the %s palette on the document, to stay',
  (mode, name, palette) => {
    render(<MivraTheme mode={mode}>{null}</MivraTheme>).unmount();
    const names = Object.keys(MIVRA_CLASSIC_DARK_COLORS);
    expect(Object.fromEntries(names.map(each => [each, read(each)]))).toEqual(palette);
    expect(document.documentElement.dataset.theme).toBe(name);
  },
);
