/** Before all road tests: a display where there is none, and a build with the script that lets tests into the pages. */
import { build } from '../../../scripts/build.mjs';
import { startDisplay } from '../../../scripts/setup.mjs';

export async function setup() {
  await build({
    folder: 'build-road',
    pageScripts: { 'page-modules': 'tests/road/support/page-modules.ts' },
  });
  const display = await startDisplay();
  if (display) {
    process.env.DISPLAY = display.name;
  }
  return () => display?.stop();
}
