/** Opens a web address in the system's browser. No command shell reads the address on its way. */
import { spawn } from 'node:child_process';
import { PROTOCOLS } from '../../core/constants';

const OPENERS: Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

export function openExternal(address: string): void {
  const url = new URL(address);
  if (url.protocol !== PROTOCOLS.HTTPS && url.protocol !== PROTOCOLS.HTTP) {
    throw new Error(`Only web addresses open in the browser, not ${url.protocol}`);
  }
  const [command, ...args] = OPENERS[process.platform] ?? ['xdg-open'];
  spawn(command, [...args, url.href], { stdio: 'ignore', detached: true })
    .on('error', error => console.error('Cannot open an address in the browser:', error))
    .unref();
}
