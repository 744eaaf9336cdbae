/** Shows a payment's transaction in the block explorer. */
import { pageGlobals } from '../../core/page-globals';
import { requestSync, send } from '../../shell/page/connection';

export function openTransaction(txnId: string): void {
  const { explorer } = requestSync('getNetwork');
  const address = pageGlobals.networkType === 'mainnet' ? explorer.mainnet : explorer.testnet;
  // Whoever sent the message wrote the id.
  send('openExternal', `${address}/tx/${encodeURIComponent(txnId)}`);
}
