/** Choices that last: the only slice that is written to the page's local storage. */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface UserConfigState {
  /** The next voice note plays by itself. */
  audioAutoplay: boolean;
  /** Until the recovery phrase was copied once more. */
  showRecoveryPhrasePrompt: boolean;
  hideMessageRequests: boolean;
  /** The page of blocked contacts lets the user select several. */
  multipleSelection: boolean;
  /** No voice note plays meanwhile. */
  isCurrentlyRecording: boolean;
}

export const initialUserConfigState: UserConfigState = {
  audioAutoplay: false,
  showRecoveryPhrasePrompt: true,
  hideMessageRequests: false,
  multipleSelection: false,
  isCurrentlyRecording: false,
};

const userConfigSlice = createSlice({
  name: 'userConfig',
  initialState: initialUserConfigState,
  reducers: {
    toggleAudioAutoplay(state) {
      state.audioAutoplay = !state.audioAutoplay;
    },
    disableRecoveryPhrasePrompt(state) {
      state.showRecoveryPhrasePrompt = false;
    },
    toggleMessageRequests(state) {
      state.hideMessageRequests = !state.hideMessageRequests;
    },
    hideMessageRequestBanner(state) {
      state.hideMessageRequests = true;
    },
    hideMultipleSelection(state) {
      state.multipleSelection = false;
    },
    toggleMultipleSelection(state) {
      state.multipleSelection = !state.multipleSelection;
    },
    updateIsCurrentlyRecording(state, { payload }: PayloadAction<boolean>) {
      state.isCurrentlyRecording = payload;
    },
  },
});

export const userConfigReducer = userConfigSlice.reducer;

export const {
  toggleAudioAutoplay,
  disableRecoveryPhrasePrompt,
  toggleMessageRequests,
  hideMessageRequestBanner,
  hideMultipleSelection,
  toggleMultipleSelection,
  updateIsCurrentlyRecording,
} = userConfigSlice.actions;

interface WithUserConfig {
  readonly userConfig: UserConfigState;
}

export const getAudioAutoplay = (state: WithUserConfig) => state.userConfig.audioAutoplay;
export const getShowRecoveryPhrasePrompt = (state: WithUserConfig) =>
  state.userConfig.showRecoveryPhrasePrompt;
export const getHideMessageRequestBanner = (state: WithUserConfig) =>
  state.userConfig.hideMessageRequests;
export const getMultipleSelection = (state: WithUserConfig) => state.userConfig.multipleSelection;
export const getIsCurrentlyRecording = (state: WithUserConfig) =>
  state.userConfig.isCurrentlyRecording;
