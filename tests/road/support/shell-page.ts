/** A page for the shell's own tests, which reach its ends of the connection through the global `shell`. */
import { clipboard } from '../../../src/shell/page/clipboard';
import { onPush, request, requestSync, send } from '../../../src/shell/page/connection';
import { openPageHttpStream, pageHttpClient } from '../../../src/shell/page/http';

export const shell = {
  clipboard,
  onPush,
  request,
  requestSync,
  send,
  http: pageHttpClient,
  openHttpStream: openPageHttpStream,
};

document.title = requestSync('getTranslations').title ?? '';
Object.assign(globalThis, { shell });
