/**
 * Checks that the rooms of `src/`, and the folders inside them, import each other only along the arrows of
 * ARCHITECTURE.md, and that no files import each other in a circle.
 */
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';

/** What each room may import, besides itself: whole modules, or types only. */
const ROOMS = {
  core: { modules: [], types: [] },
  shell: { modules: ['core'], types: [] },
  main: { modules: ['core', 'shell'], types: ['data'] },
  data: { modules: ['core', 'shell'], types: ['network'] },
  network: { modules: ['core', 'shell'], types: ['data'] },
  state: { modules: ['core', 'data'], types: [] },
  messaging: { modules: ['core', 'shell', 'data', 'network', 'state'], types: [] },
  ui: { modules: ['core', 'shell', 'data', 'state', 'messaging'], types: [] },
  pages: {
    modules: ['core', 'shell', 'data', 'network', 'state', 'messaging', 'ui'],
    types: [],
  },
};

/** From the lowest floor to the highest: a folder may import what lies on the floors below its own. */
const FLOORS = {
  messaging: [
    ['attachments'],
    ['conversations'],
    ['sending'],
    ['receiving'],
    ['groups', 'rooms', 'calls'],
    ['account'],
    ['actions'],
  ],
  ui: [
    ['theme'],
    ['icons'],
    ['kit'],
    ['media'],
    ['dialogs'],
    ['left-pane', 'timeline', 'composer', 'settings', 'registration', 'calls'],
    ['conversation'],
    ['inbox'],
  ],
};

/** Where code runs on Node.js; all else runs in a page. */
const NODE_FOLDERS = ['src/main/', 'src/shell/main/'];

const IMPORT =
  /\b(?:import|export)\s+(type\s)?(?:[\w*\s{},$]*?\sfrom\s*)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]/g;

/** Answers one line for each import that goes against an arrow. `file` is relative to the project's folder. */
export function findWrongImports(file, text) {
  const isTest = /\.test\.tsx?$/.test(file);
  const from = placeOf(file);
  const isOnNode = isTest || !from || NODE_FOLDERS.some(folder => file.startsWith(folder));
  return readImports(file, text).flatMap(({ name, target, isType }) => {
    if (name.startsWith('node:') && !isOnNode) {
      return `${file}: pages have no "${name}"`;
    }
    if (file.startsWith('localnet/') && target?.startsWith('src/')) {
      return `${file}: the local network must not share code with the program ("${name}")`;
    }
    const to = target && placeOf(target);
    const problem = from && to && findProblem(from, to, { isType, isTest });
    return problem ? `${file}: ${problem} ("${name}")` : [];
  });
}

function findProblem(from, to, { isType, isTest }) {
  if (from.room !== to.room) {
    const arrows = ROOMS[from.room];
    if (!arrows) {
      return `"${from.room}" is no room that ARCHITECTURE.md knows`;
    }
    const isAllowed =
      arrows.modules.includes(to.room) || (isType && arrows.types.includes(to.room));
    return isAllowed ? undefined : `"${from.room}" must not import "${to.room}"`;
  }
  const floors = FLOORS[from.room];
  // Files beside the folders join them, and tests may look at the whole room.
  if (!floors || isTest || !from.folder || from.folder === to.folder) {
    return undefined;
  }
  const floorOf = folder => floors.findIndex(floor => floor.includes(folder));
  if (floorOf(from.folder) < 0) {
    return `"${from.room}" has no folder "${from.folder}" in ARCHITECTURE.md`;
  }
  return to.folder && floorOf(to.folder) >= 0 && floorOf(to.folder) < floorOf(from.folder)
    ? undefined
    : `"${from.room}/${from.folder}" must not import "${to.room}/${to.folder}"`;
}

/**
 * Answers the files of each circle of imports in one line: some file of it would run before what it needs. Types are
 * gone by then, and what is imported later has time.
 */
export function findCircles(texts) {
  const files = new Map(
    Object.entries(texts).map(([file, text]) => [
      file,
      readImports(file, text)
        .filter(({ target, isType, isLater }) => target && !isType && !isLater)
        .map(({ target }) => resolve(target, texts))
        .filter(Boolean),
    ]),
  );
  const circles = [];
  const done = new Set();
  const visit = (file, trail) => {
    const start = trail.indexOf(file);
    if (start >= 0) {
      circles.push(`imports in a circle: ${[...trail.slice(start), file].join(' -> ')}`);
    } else if (!done.has(file)) {
      for (const target of files.get(file)) {
        visit(target, [...trail, file]);
      }
      done.add(file);
    }
  };
  for (const file of files.keys()) {
    visit(file, []);
  }
  return circles;
}

const resolve = (target, texts) =>
  ['', '.ts', '.tsx', '/index.ts']
    .map(end => target + end)
    .find(file => Object.hasOwn(texts, file));

/** `target` is the imported file as far as its name tells it; packages have none. */
function readImports(file, text) {
  return [...text.matchAll(IMPORT)].map(([, isType, staticName, dynamicName]) => {
    const name = staticName ?? dynamicName;
    const target = name.startsWith('.')
      ? path.posix.join(path.posix.dirname(file), name)
      : undefined;
    return { name, target, isType: Boolean(isType), isLater: Boolean(dynamicName) };
  });
}

/** Nothing for a file outside `src/`; no folder for a file in its room itself. A folder can be imported as a whole. */
function placeOf(file) {
  const [, room, folder] = /^src\/([^/]+)\/(?:([^/.]+)(?:\/|$))?/.exec(file) ?? [];
  return room && { room, folder };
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
  const entries = await Promise.all(
    lists.flat().map(async file => [file, await readFile(path.join(root, file), 'utf8')]),
  );
  return [
    ...entries.flatMap(([file, text]) => findWrongImports(file, text)),
    ...findCircles(Object.fromEntries(entries)),
  ];
}
