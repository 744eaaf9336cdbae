/** Brings the main window up: the inbox, or registration while there is no account. */
import { log } from '../../core/log';
import { Data } from '../../data/data';
import { isSignInByLinking, Storage } from '../../data/item-store';
import { Registration } from '../../data/registration';
import { updateZoomFactor } from '../../data/settings';
import { getConversationController } from '../../messaging/conversations/controller';
import {
  initExpiringMessageListener,
  removeUnsentExpiringMessages,
} from '../../messaging/conversations/disappearing-messages';
import { requestSync } from '../../shell/page/connection';
import { getEnvironment, getTitle } from '../../shell/page/window-info';
import { MivraInboxView } from '../../ui/inbox/MivraInboxView';
import { MivraRegistrationView } from '../../ui/registration/MivraRegistrationView';
import { install } from '../globals';
import { renderRoot } from '../render-root';
import { connect } from './connect';
import { createEventBus } from './event-bus';
import { fillHooks } from './hooks';

log.info('background page reloaded');
log.info('environment:', getEnvironment());
document.title = getTitle();
fillHooks(requestSync('getNetwork'));
const events = createEventBus();
install({ Quellin: { events } });
log.info('Storage fetch');
Storage.onready(startWithItems);
Storage.fetch();

let isStarted = false;

/** Registration fetches the items anew. */
async function startWithItems(): Promise<void> {
  if (isStarted) {
    return;
  }
  isStarted = true;
  updateZoomFactor();
  install({
    Events: {
      getThemeSetting: () => Storage.get('theme-setting', 'dark'),
      shutdown: Data.shutdown,
    },
  });
  await getConversationController().load();
  await removeUnsentExpiringMessages();
  initExpiringMessageListener();
  events.on('registration_done', connect);
  events.on('openInbox', openInbox);
  if (Registration.isDone() && !isSignInByLinking()) {
    await connect();
    await openInbox();
  } else {
    renderRoot(<MivraRegistrationView />);
  }
}

async function openInbox(): Promise<void> {
  await getConversationController().loadPromise();
  renderRoot(<MivraInboxView />);
}
