/** Checks that the rooms of `src/` import each other only along the arrows of ARCHITECTURE.md. */
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';

/** What each room may import, besides itself: whole modules, or types only. */
const ARROWS = {
  core: { modules: [], types: [] },
  shell: { modules: ['core'], types: [] },
  main: { modules: ['core', 'shell'], types: ['data'] },
  data: { modules: ['core', 'shell'], types: ['network'] },
  network: { modules: ['core', 'shell'], types: ['data'] },
  messaging: { modules: ['core', 'shell', 'data', 'network', 'state'], types: [] },
  state: { modules: ['core', 'shell', 'data', 'network', 'messaging'], types: [] },
  ui: { modules: ['core', 'shell', 'data', 'network', 'messaging', 'state'], types: [] },
  pages: {
    modules: ['core', 'shell', 'data', 'network', 'messaging', 'state', 'ui'],
    types: [],
  },
};

/** Where code runs on Node.js; all else runs in a page. */
const NODE_FOLDERS = ['src/main/', 'src/shell/main/'];

const IMPORT =
  /\b(?:import|export)\s+(type\s)?(?:[\w*\s{},$]*?\sfrom\s*)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]/g;

/** Answers one line for each import that goes against an arrow. `file` is relative to the project's folder. */
export function findWrongImports(file, text) {
  const isTest = /\.test\.tsx?$/.test(file);
  const room = roomOf(file);
  const wrong = [];
  for (const [, isType, staticName, dynamicName] of text.matchAll(IMPORT)) {
    const name = staticName ?? dynamicName;
    const isOnNode = isTest || !room || NODE_FOLDERS.some(folder => file.startsWith(folder));
    if (name.startsWith('node:') && !isOnNode) {
      wrong.push(`${file}: pages have no "${name}"`);
    }
    if (!name.startsWith('.')) {
      continue;
    }
    const target = path.posix.join(path.posix.dirname(file), name);
    const targetRoom = roomOf(`${target}/`);
    if (file.startsWith('localnet/') && target.startsWith('src/')) {
      wrong.push(`${file}: the local network must not share code with the program ("${name}")`);
    } else if (room && targetRoom && room !== targetRoom) {
      const { modules, types } = ARROWS[room];
      if (!modules.includes(targetRoom) && !(isType && types.includes(targetRoom))) {
        wrong.push(`${file}: "${room}" must not import "${targetRoom}" ("${name}")`);
      }
    }
  }
  return wrong;
}

/** Nothing for a file outside `src/`. */
function roomOf(file) {
  return /^src\/([^/]+)\//.exec(file)?.[1];
}

export async function checkRooms(root) {
  const lists = await Promise.all(
    ['src', 'localnet'].map(async folder => {
      const names = await readdir(path.join(root, folder), { recursive: true });
      return names
        .filter(name => /\.tsx?$/.test(name))
        .map(name => path.posix.join(folder, name.replaceAll('\\', '/')));
    }),
  );
  const results = await Promise.all(
    lists
      .flat()
      .map(async file => findWrongImports(file, await readFile(path.join(root, file), 'utf8'))),
  );
  return results.flat();
}
