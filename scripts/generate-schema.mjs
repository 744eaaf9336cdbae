/** Generates the message classes from `protos/`; does nothing while they are newer than what they come from. */
import { mkdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

const script = fileURLToPath(import.meta.url);
const root = path.resolve(path.dirname(script), '..');
const protos = ['OstrelService', 'SubProtocol'].map(name =>
  path.join(root, `protos/${name}.proto`),
);
const folder = path.join(root, 'src/core/generated');
const classes = path.join(folder, 'messages.js');
const types = path.join(folder, 'messages.d.ts');

export async function generateSchema() {
  if (await isFresh()) {
    return;
  }
  const { default: pbjs } = await import('protobufjs-cli/pbjs.js');
  await mkdir(folder, { recursive: true });
  await promisify(pbjs.main)([
    ...['--target', 'static-module', '--wrap', 'esm', '--dependency', '../protobuf'],
    ...['--force-number', '--null-semantics'],
    ...['--no-convert', '--no-verify', '--no-delimited', '--no-typeurl'],
    ...['--dts', '--out', classes],
    ...protos,
  ]);
}

async function isFresh() {
  const timeOf = file =>
    stat(file).then(
      ({ mtimeMs }) => mtimeMs,
      () => 0,
    );
  const inputs = await Promise.all([script, ...protos].map(timeOf));
  const outputs = await Promise.all([classes, types].map(timeOf));
  return Math.min(...outputs) > Math.max(...inputs);
}

if (process.argv[1] === script) {
  await generateSchema();
}
