/** Before all road tests: a build with the script that lets tests into the pages. */
import { build } from '../../../scripts/build.mjs';

export async function setup() {
  await build({
    folder: 'build-road',
    pageScripts: { 'page-modules': 'tests/road/support/page-modules.ts' },
  });
}
