/** Whether the network answers, and over which nodes we reach it. */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface PathNode {
  readonly ip: string;
}

export interface OnionPathState {
  /** Each path begins with its guard node. */
  readonly snodePaths: readonly (readonly PathNode[])[];
  readonly isOnline: boolean;
}

/**
 * Offline and without a path until the actions say otherwise. Neither field is derived from the
 * other: an empty list of paths does not turn `isOnline` off.
 */
export const initialOnionPathState: OnionPathState = { snodePaths: [], isOnline: false };

const onionPathsSlice = createSlice({
  name: 'onionPaths',
  initialState: initialOnionPathState,
  reducers: {
    // Replaces the whole list, so a path missing from the payload is gone.
    updateOnionPaths: (state, { payload }: PayloadAction<OnionPathState['snodePaths']>) => ({
      ...state,
      snodePaths: payload,
    }),
    updateIsOnline: (state, { payload }: PayloadAction<boolean>) => ({
      ...state,
      isOnline: payload,
    }),
  },
});

export const onionPathsReducer = onionPathsSlice.reducer;

export const { updateOnionPaths, updateIsOnline } = onionPathsSlice.actions;

interface WithOnionPaths {
  readonly onionPaths: OnionPathState;
}

/**
 * One shared array for every call. A new `[]` each time would look like a change to whoever
 * compares by identity.
 */
const NO_PATH: readonly PathNode[] = [];

export const getOnionPathsCount = (state: WithOnionPaths) => state.onionPaths.snodePaths.length;
export const getFirstOnionPath = (state: WithOnionPaths) =>
  state.onionPaths.snodePaths[0] ?? NO_PATH;
/**
 * Counts nodes, the guard included, and gives 0 without a path because `NO_PATH` stands in.
 */
export const getFirstOnionPathLength = (state: WithOnionPaths) => getFirstOnionPath(state).length;
export const getIsOnline = (state: WithOnionPaths) => state.onionPaths.isOnline;
