/** Who we are. */
import { createAction, createReducer } from '@reduxjs/toolkit';

export interface UserState {
  /** Our account id. */
  ourNumber: string;
  ourPrimary?: string;
}

export const userChanged = createAction<Partial<UserState>>('USER_CHANGED');

export const userReducer = createReducer<UserState>({ ourNumber: 'missing' }, builder =>
  builder.addCase(userChanged, (state, { payload }) => ({ ...state, ...payload })),
);

interface WithUser {
  readonly user: UserState;
}

export const getUser = (state: WithUser) => state.user;
export const getOurNumber = (state: WithUser) => state.user.ourNumber;
