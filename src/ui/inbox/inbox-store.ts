/** Makes the store of the screens from the conversations that are loaded, and hands it to the rest of the page. */
import { type Persistor, persistStore } from 'redux-persist';
import { getOurPubKeyStrFromCache } from '../../core/own-identity';
import { getThemeSetting } from '../../messaging/actions/program-settings';
import { getConversationController } from '../../messaging/conversations/controller';
import { ExpirationTimerOptions } from '../../messaging/conversations/timer-choices';
import { createInitialState, createStore, type MivraStore } from '../../state/store';

export function createInboxStore(): { store: MivraStore; persistor: Persistor } {
  const store = createStore({
    ...createInitialState(
      getOurPubKeyStrFromCache(),
      getConversationController()
        .getConversations()
        .map(conversation => conversation.getConversationModelProps()),
      ExpirationTimerOptions.getTimerSecondsWithName(),
    ),
    theme: getThemeSetting() === 'dark' ? 'dark' : 'light',
  });
  const persistor = persistStore(store);
  globalThis.inboxStore = store;
  globalThis.persistStore = persistor;
  return { store, persistor };
}
