/** The whole program in a real window, as the tests of the main roads start it. */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { endPrograms } from '../tests/road/support/program';

/** Builds it, for tests and for users, and gives it a display. The answer ends it all. */
export async function prepareProgram(): Promise<() => Promise<void>> {
  // These know the project's folder by their own place in it.
  const load = (file: string) => import(pathToFileURL(path.resolve(file)).href);
  const { setup: buildProgram } = await load('tests/road/support/set-up.mjs');
  const { installDisplay, startDisplay } = await load('scripts/setup.mjs');
  const { build } = await load('scripts/build.mjs');
  await buildProgram();
  await build();
  installDisplay();
  const stopDisplay = await startDisplay();
  return async () => {
    await endPrograms();
    stopDisplay?.();
  };
}
