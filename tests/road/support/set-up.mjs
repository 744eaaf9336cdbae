/** Before all road tests: a build with the script that lets tests into the pages, and no accounts of an earlier run. */
import { mkdir, rm } from 'node:fs/promises';
import { build } from '../../../scripts/build.mjs';

export async function setup() {
  await build({
    folder: 'build-road',
    pageOptions: {},
    pageScripts: { 'page-modules': 'tests/road/support/page-modules.ts' },
  });
  await rm('build-road/accounts', { recursive: true, force: true });
  await mkdir('build-road/accounts');
}
