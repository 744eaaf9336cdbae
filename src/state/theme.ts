/** The name of the theme on screen. The setting itself lies in the item store. */
import { createAction, createReducer } from '@reduxjs/toolkit';
import type { Theme } from '../data/settings';

export const initialThemeState: Theme = 'light';

export const applyTheme = createAction<Theme>('APPLY_THEME');

export const themeReducer = createReducer<Theme>(initialThemeState, builder =>
  builder.addCase(applyTheme, (_, { payload }) => payload),
);

export const getTheme = (state: { readonly theme: Theme }) => state.theme;
