/** Who we are. */
import { createAction, createReducer } from '@reduxjs/toolkit';
import type { TranslationFunction } from '../core/page-globals';

export interface UserState {
  /** Our account id. */
  ourNumber: string;
}

export const userChanged = createAction<Partial<UserState>>('USER_CHANGED');

export const userReducer = createReducer<UserState>({ ourNumber: 'missing' }, builder =>
  builder.addCase(userChanged, (state, { payload }) => ({ ...state, ...payload })),
);

export interface WithUser {
  readonly user: UserState;
}

export const getOurNumber = (state: WithUser) => state.user.ourNumber;
/** The texts of the page's locale: the store does not hold them. */
export const getIntl = (_state: unknown): TranslationFunction => i18n;
