/** Brings the main window up. */
import { log } from '../../core/log';
import { startUtilsWorker } from '../../core/worker/bridge';
import { shutdown } from '../../data/data';
import { Storage } from '../../data/item-store';
import { httpClient } from '../../shell/http';
import { pageHttpClient } from '../../shell/page/http';
import { install } from '../shared-bridge';
import { createEventBus } from './event-bus';

export function start(): void {
  fillHooks();
  log.info('background page reloaded');
  log.info('environment:', getEnvironment());
  document.title = getTitle();
  install({ Quellin: { events: createEventBus() } });
  log.info('Storage fetch');
  Storage.onready(startWithItems);
  Storage.fetch();
}

/** What the lower rooms leave open. */
function fillHooks(): void {
  httpClient.fill(pageHttpClient);
  startUtilsWorker.fill(() => new Worker('worker.js', { type: 'module' }));
}

function startWithItems(): void {
  updateZoomFactor();
  install({
    Events: {
      getThemeSetting: () => Storage.get('theme-setting', 'dark'),
      shutdown,
    },
  });
}
