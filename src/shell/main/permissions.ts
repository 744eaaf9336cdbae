/** What pages may use of the system. */
import type { Protocol } from 'devtools-protocol';
import { ORIGIN } from '../origin';
import type { BrowserConnection } from './browser-connection';

export interface MediaPermissions {
  readonly camera: boolean;
  readonly microphone: boolean;
}

/** Fullscreen needs none. */
const ALWAYS_ALLOWED: readonly Protocol.Browser.PermissionType[] = [
  'notifications',
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
];

/** The browser refuses whatever is not named here, be it of a kind that we have never heard of. */
export async function setPermissions(
  connection: BrowserConnection,
  { camera, microphone }: MediaPermissions,
): Promise<void> {
  await connection.send('Browser.grantPermissions', {
    origin: ORIGIN,
    permissions: [
      ...ALWAYS_ALLOWED,
      ...(camera ? (['videoCapture'] as const) : []),
      ...(microphone ? (['audioCapture'] as const) : []),
    ],
  });
}
