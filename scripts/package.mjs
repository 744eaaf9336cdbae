/**
 * `npm run package`: makes an installed copy of the program for Linux, in one archive that needs neither Node.js nor npm
 * where it is unpacked.
 *
 *     npm run package -- --new-key FILE   makes a key for signing releases, and tells its public half
 *     npm run package -- --key FILE       also writes the signed feed by which installed copies find this version
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { joinNetwork } from './local-network.mjs';
import { createKey, writeFeed } from './release-feed.mjs';
import { installPackages, root, runNpm } from './setup.mjs';

const NATIVE_FILE = 'build/Release/better_sqlite3.node';

/**
 * Lays out the folder `mivra` below `folder`. `build` holds the bundles, `nativePackage` is the folder of the package with
 * compiled parts.
 */
export function layOut(folder, { version, build, nativePackage, networkFile }) {
  const top = path.join(folder, 'mivra');
  const place = path.join(top, 'versions', version);
  mkdirSync(place, { recursive: true });
  const copy = (from, to) => cpSync(path.resolve(root, from), to, { recursive: true });

  symlinkSync(`versions/${version}`, path.join(top, 'current'));
  // A version brings along what lies around the versions, and renews it there.
  const launcher = path.join(place, 'launcher');
  for (const file of ['mivra', 'mivra.desktop', 'add-to-menu']) {
    copy(`scripts/linux/${file}`, path.join(launcher, file));
  }
  copy('images/mivra/mivra_logo.png', path.join(launcher, 'mivra.png'));
  copy(launcher, top);

  copy('scripts/linux/start', path.join(place, 'start'));
  copyFileSync(process.execPath, path.join(place, 'node'));
  chmodSync(path.join(place, 'node'), 0o755);
  for (const part of ['main', 'pages']) {
    copy(path.join(build, part), path.join(place, 'build', part));
  }
  for (const part of ['_locales', 'config', 'images']) {
    copy(part, path.join(place, part));
  }
  copy(networkFile, path.join(place, 'config/network.json'));
  copyNativePackage(nativePackage, path.join(place, 'node_modules'));
}

/** With the packages that it loads its compiled part by. */
function copyNativePackage(folder, modules) {
  const { name } = JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8'));
  for (const part of ['package.json', 'LICENSE', 'lib', NATIVE_FILE]) {
    cpSync(path.join(folder, part), path.join(modules, name, part), { recursive: true });
  }
  for (const helper of ['bindings', 'file-uri-to-path']) {
    cpSync(path.join(root, 'node_modules', helper), path.join(modules, helper), {
      recursive: true,
    });
  }
}

/** Every user may read it, also when an administrator unpacks it. `level` is that of gzip. */
export function compress(folder, archive, level = 9) {
  const options = ['--owner=0', '--group=0', '--numeric-owner', '--mode=a+rX', '--sort=name'];
  execFileSync('tar', [...options, '-I', `gzip -${level}`, '-cf', archive, '-C', folder, 'mivra']);
}

/** It sees the database's key and every message, so no ready-made one is fetched. Compiled once for each Node.js. */
function compileNativePackage(name) {
  const source = path.join(root, 'node_modules', name);
  const { version } = JSON.parse(readFileSync(path.join(source, 'package.json'), 'utf8'));
  const folder = path.join(root, 'build/compiled', `${version}-${process.version}-${process.arch}`);
  if (!existsSync(path.join(folder, NATIVE_FILE))) {
    console.log('Compiling the database, which takes a few minutes...');
    rmSync(folder, { recursive: true, force: true });
    const isSource = file => file !== path.join(source, 'build');
    cpSync(source, folder, { recursive: true, filter: isSource });
    runNpm(['run', 'build-release'], folder);
  }
  return folder;
}

async function main() {
  const { values } = parseArgs({
    options: { key: { type: 'string' }, 'new-key': { type: 'string' } },
  });
  if (values['new-key']) {
    console.log(`Public key: ${createKey(values['new-key'])}`);
    return;
  }
  if (process.platform !== 'linux') {
    throw new Error('Installed copies are made on Linux, for Linux');
  }
  if (process.config.variables.node_shared) {
    throw new Error('This Node.js needs a library of its system. Take one from https://nodejs.org');
  }
  installPackages();
  const { build, NATIVE_PACKAGE } = await import('./build.mjs');
  // Pieces of an earlier build would come along.
  rmSync(path.join(root, 'build/production'), { recursive: true, force: true });
  await build({ folder: 'build/production', sourcemap: false });
  const nativePackage = compileNativePackage(NATIVE_PACKAGE);

  const { version } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'));
  const output = path.join(root, 'build/package');
  const folder = path.join(output, 'unpacked');
  rmSync(folder, { recursive: true, force: true });
  layOut(folder, {
    version,
    build: 'build/production',
    nativePackage,
    networkFile: await joinNetwork(),
  });
  const archive = path.join(output, `mivra-${version}-linux-${process.arch}.tar.gz`);
  compress(folder, `${archive}.new`);
  renameSync(`${archive}.new`, archive);
  rmSync(folder, { recursive: true });
  console.log(archive);
  if (values.key) {
    console.log(writeFeed(archive, version, values.key));
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  try {
    await main();
  } catch (error) {
    console.error(error.message);
    process.exitCode = 1;
  }
}
