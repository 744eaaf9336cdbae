/** Fills what the lower rooms leave open. */
import type { NetworkFile } from '../../core/network-file';
import { operatingSystem } from '../../core/operating-system';
import { identitySources } from '../../core/own-identity';
import { startUtilsWorker } from '../../core/worker/bridge';
import { Data } from '../../data/data';
import { getNumber, Storage } from '../../data/item-store';
import { networkStore, pushServerHost, seedCertificates } from '../../network/surroundings';
import { httpClient } from '../../shell/http';
import { pageHttpClient } from '../../shell/page/http';
import { setting } from '../../shell/page/window-info';

export function fillHooks(network: NetworkFile): void {
  operatingSystem.fill({
    platform: setting('platform') ?? '',
    release: setting('osRelease') ?? '',
  });
  httpClient.fill(pageHttpClient);
  startUtilsWorker.fill(() => new Worker('worker.js', { type: 'module' }));
  identitySources.fill({
    getItemById: Data.getItemById,
    getNumber,
    getSetting: Storage.get,
    // Nobody keeps conversations yet.
    getConversation: () => undefined,
  });
  networkStore.fill(Data);
  pushServerHost.fill(new URL(network.pushServer.url).hostname);
  seedCertificates.fill(network.seedCertificates);
}
