/** The name of the theme on screen. The setting itself lies in the item store. */
import { createAction, createReducer } from '@reduxjs/toolkit';

export type ThemeState = 'light' | 'dark';

export const initialThemeState: ThemeState = 'light';

export const applyTheme = createAction<ThemeState>('APPLY_THEME');

export const themeReducer = createReducer<ThemeState>(initialThemeState, builder =>
  builder.addCase(applyTheme, (_, { payload }) => payload),
);

export const getTheme = (state: { readonly theme: ThemeState }) => state.theme;
