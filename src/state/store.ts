/** The one store of the main window: all that its screens show. It changes by dispatched actions only. */
import { combineReducers, configureStore } from '@reduxjs/toolkit';
import { type Persistor, persistReducer } from 'redux-persist';
import { callHistoryReducer, initialCallHistoryState } from './call-history';
import { callReducer, initialCallState } from './calls';
import type { ConversationModelProps } from './conversation-props';
import { conversationsReducer, getEmptyConversationState } from './conversations';
import { defaultRoomsReducer, initialDefaultRoomState } from './default-rooms';
import { initialModalState, modalsReducer } from './modals';
import { initialOnionPathState, onionPathsReducer } from './network-status';
import { initialSearchState, searchReducer } from './search';
import { initialSectionState, sectionReducer } from './section';
import { getEmptyStagedAttachmentsState, stagedAttachmentsReducer } from './staged-attachments';
import { initialThemeState, themeReducer } from './theme';
import { type TimerOption, timerOptionsReducer } from './timer-options';
import { userReducer } from './user';
import { initialUserConfigState, userConfigReducer } from './user-config';
import { initialisVerifyVynCalledState, isVerifyVynCalledReducer } from './vyn-config';

const rootReducer = combineReducers({
  search: searchReducer,
  conversations: conversationsReducer,
  user: userReducer,
  theme: themeReducer,
  isVerifyVynCalled: isVerifyVynCalledReducer,
  section: sectionReducer,
  defaultRooms: defaultRoomsReducer,
  onionPaths: onionPathsReducer,
  modals: modalsReducer,
  userConfig: userConfigReducer,
  timerOptions: timerOptionsReducer,
  stagedAttachments: stagedAttachmentsReducer,
  call: callReducer,
  callHistory: callHistoryReducer,
});

export type StoreState = ReturnType<typeof rootReducer>;

/** What a window starts with. */
export function createInitialState(
  ourNumber: string,
  conversations: readonly ConversationModelProps[],
  timerOptions: TimerOption[],
): StoreState {
  return {
    search: initialSearchState,
    conversations: {
      ...getEmptyConversationState(),
      conversationLookup: Object.fromEntries(conversations.map(props => [props.id, props])),
    },
    user: { ourNumber },
    theme: initialThemeState,
    isVerifyVynCalled: initialisVerifyVynCalledState,
    section: initialSectionState,
    defaultRooms: initialDefaultRoomState,
    onionPaths: initialOnionPathState,
    modals: initialModalState,
    userConfig: initialUserConfigState,
    timerOptions: { timerOptions },
    stagedAttachments: getEmptyStagedAttachmentsState(),
    call: initialCallState,
    callHistory: initialCallHistoryState,
  };
}

/** The caller starts the persistence, with `persistStore` of its library. */
export function createStore(initialState: StoreState) {
  return configureStore({
    reducer: persistReducer<StoreState>(
      {
        key: 'root',
        whitelist: ['userConfig'],
        storage: {
          getItem: async (key: string) => localStorage.getItem(key),
          setItem: async (key: string, value: string) => localStorage.setItem(key, value),
          removeItem: async (key: string) => localStorage.removeItem(key),
        },
        // What an older version wrote may lack a field, and no recording outlives its window.
        stateReconciler: (restored, _, state) => ({
          ...state,
          userConfig: {
            ...state.userConfig,
            ...restored.userConfig,
            isCurrentlyRecording: false,
          },
        }),
      },
      rootReducer,
    ),
    preloadedState: initialState as StoreState & { _persist: never },
    // Dialogs get callbacks through the store, and walking over all of it at each action takes long.
    middleware: getDefaultMiddleware =>
      getDefaultMiddleware({ serializableCheck: false, immutableCheck: false }),
  });
}

export type MivraStore = ReturnType<typeof createStore>;

declare global {
  /**
   * Absent until the inbox shows, and so during registration. Code outside the screens dispatches with
   * `globalThis.inboxStore?.dispatch(...)`.
   */
  var inboxStore: MivraStore | undefined;
  /** Erases, on `purge`, what the store keeps for the next start. */
  var persistStore: Persistor | undefined;
}
