/** Bundles a TypeScript program and runs it: `node scripts/run.mjs FILE [ARGS]`. */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { build, stop } from 'esbuild';
import { replaceFile } from './build.mjs';

const [, , entry, ...args] = process.argv;
const outfile = path.resolve(
  'build/run',
  `${entry.replace(/[/\\]/g, '-').replace(/\.ts$/, '')}.mjs`,
);
const {
  outputFiles: [bundle],
} = await build({
  entryPoints: [entry],
  outfile,
  write: false,
  bundle: true,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  packages: 'external',
  sourcemap: 'inline',
  logLevel: 'warning',
});
// Its process would stay as long as the program runs.
await stop();
// Another run of the same program may be reading the file.
await replaceFile(outfile, bundle.contents);
process.argv = [process.argv[0], outfile, ...args];
await import(pathToFileURL(outfile).href);
