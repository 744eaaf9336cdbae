/** Gives the rooms what a window has: a worker, a road to the outside, and each other. */
import type { NetworkFile } from '../../core/network-file';
import { operatingSystem } from '../../core/operating-system';
import { startUtilsWorker } from '../../core/worker/bridge';
import { startPictureWorker } from '../../messaging/attachments/picture-worker/bridge';
import { startRecordingWorker } from '../../messaging/attachments/recording/microphone';
import { connectMessaging } from '../../messaging/connect';
import { httpClient } from '../../shell/http';
import { request } from '../../shell/page/connection';
import { pageHttpClient } from '../../shell/page/http';
import { setting } from '../../shell/page/window-info';
import { spellChecker } from '../../shell/spelling';

export function fillHooks(network: NetworkFile): void {
  operatingSystem.fill({
    platform: setting('platform') ?? '',
    release: setting('osRelease') ?? '',
  });
  httpClient.fill(pageHttpClient);
  spellChecker.fill({
    findMisspelled: words => request('findMisspelled', words),
    suggest: word => request('suggestSpellings', word),
  });
  startUtilsWorker.fill(() => new Worker('worker.js', { type: 'module' }));
  startPictureWorker.fill(() => new Worker('picture-worker.js', { type: 'module' }));
  startRecordingWorker.fill(() => new Worker('recording-worker.js', { type: 'module' }));
  connectMessaging(network);
}
