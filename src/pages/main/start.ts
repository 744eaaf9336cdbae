/** Brings the main window up. */
import { log } from '../../core/log';
import { Data } from '../../data/data';
import { Storage } from '../../data/item-store';
import { updateZoomFactor } from '../../data/settings';
import { requestSync } from '../../shell/page/connection';
import { getEnvironment, getTitle } from '../../shell/page/window-info';
import { install } from '../globals';
import { createEventBus } from './event-bus';
import { fillHooks } from './hooks';

log.info('background page reloaded');
log.info('environment:', getEnvironment());
document.title = getTitle();
fillHooks(requestSync('getNetwork'));
install({ Quellin: { events: createEventBus() } });
log.info('Storage fetch');
Storage.onready(startWithItems);
Storage.fetch();

function startWithItems(): void {
  updateZoomFactor();
  install({
    Events: {
      getThemeSetting: () => Storage.get('theme-setting', 'dark'),
      shutdown: Data.shutdown,
    },
  });
}
