/** Which section the navigation rail has open, and what lies over the list of conversations. */
import { createAction, createReducer } from '@reduxjs/toolkit';

export enum SectionType {
  Message,
  NewChat,
  Closedgroup,
  Opengroup,
  Settings,
  Profile,
  Contact,
  Moon,
  PathIndicator,
  SubMenu,
  CallHistory,
}

/** The pages of the settings. */
export enum MivraSettingCategory {
  Chat = 'chat',
  Appearance = 'appearance',
  Privacy = 'privacy',
  Notifications = 'notifications',
  MessageRequests = 'messageRequests',
  Blocked = 'blocked',
  RecoverySeed = 'recoverySeed',
  Hops = 'hops',
  ClearData = 'clearData',
}

/** The first three start something new: a chat, a secret group, or the life in a social group. */
export type OverlayMode =
  'message' | 'closed-group' | 'open-group' | 'message-requests' | 'call-history';

export interface SectionState {
  focusedSection: SectionType;
  /** Set exactly while the settings show. */
  focusedSettingsSection?: MivraSettingCategory;
  overlayMode?: OverlayMode;
}

export const initialSectionState: SectionState = {
  focusedSection: SectionType.Message,
  focusedSettingsSection: undefined,
  overlayMode: undefined,
};

export const showLeftPaneSection = createAction<SectionType>('FOCUS_SECTION');
export const showSettingsSection = createAction<MivraSettingCategory>('FOCUS_SETTINGS_SECTION');
export const setOverlayMode = createAction<OverlayMode | undefined>('OVERLAY_MODE');

export const sectionReducer = createReducer(initialSectionState, builder =>
  builder
    .addCase(showLeftPaneSection, (state, { payload }) => {
      state.focusedSection = payload;
      state.focusedSettingsSection =
        payload === SectionType.Settings ? MivraSettingCategory.Chat : undefined;
      // It lay over the list of the section before.
      state.overlayMode = undefined;
    })
    .addCase(showSettingsSection, (state, { payload }) => {
      state.focusedSettingsSection = payload;
    })
    .addCase(setOverlayMode, (state, { payload }) => {
      state.overlayMode = payload;
    }),
);

export interface WithSection {
  readonly section: SectionState;
}

export const getFocusedSection = (state: WithSection) => state.section.focusedSection;
export const getFocusedSettingsSection = (state: WithSection) =>
  state.section.focusedSettingsSection;
export const getOverlayMode = (state: WithSection) => state.section.overlayMode;
