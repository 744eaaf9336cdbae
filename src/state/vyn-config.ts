/** Whether this window has checked that our name of the name service still leads to us. */
import { createAction, createReducer } from '@reduxjs/toolkit';

export const initialisVerifyVynCalledState = false;

export const setIsVerifyVynCalled = createAction<boolean>('IS_VERIFY_VYN_CALLED');

export const isVerifyVynCalledReducer = createReducer<boolean>(
  initialisVerifyVynCalledState,
  builder => builder.addCase(setIsVerifyVynCalled, (_, { payload }) => payload),
);

export const getIsVerifyVynCalled = (state: { readonly isVerifyVynCalled: boolean }) =>
  state.isVerifyVynCalled;
