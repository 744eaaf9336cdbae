/** Tells the screens how the network stands, once there are screens and only what is new to them. */
import type { OnionPath } from './snode';
import { networkSurroundings } from './surroundings';

export function showIsOnline(isOnline: boolean): void {
  const view = networkSurroundings.peek()?.statusView;
  if (view && view.isOnline !== isOnline) {
    view.updateIsOnline(isOnline);
  }
}

/** As far as the last requests tell. */
export const isOnline = (): boolean => networkSurroundings.peek()?.statusView?.isOnline ?? true;

/** The screens learn the addresses of the nodes and nothing else. */
export function showPaths(paths: readonly OnionPath[]): void {
  const view = networkSurroundings.peek()?.statusView;
  const addresses = paths.map(path => path.map(({ ip }) => ({ ip })));
  if (view && JSON.stringify(view.snodePaths) !== JSON.stringify(addresses)) {
    view.updateOnionPaths(addresses);
  }
}
