/** Whoever floods, waits alone: a friend is heard meanwhile. */
import { rm } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Arrival, hearFriend, type Scene, startScene } from './support/flood-scene';
import * as floods from './support/floods';
import { endPrograms } from './support/program';

/** Small times say nothing on a busy machine. A flood that holds up others costs them minutes. */
const ALWAYS_FINE_SECONDS = 20;

let scene: Scene;
/** Without any flood. */
let quiet: Arrival;

beforeAll(async () => {
  scene = await startScene();
  quiet = await hearFriend(scene);
});
afterAll(async () => {
  await endPrograms();
  await rm(scene.state, { recursive: true });
});

test.each<[who: string, what: string, flood: floods.Flood, count: number]>([
  ['a contact', 'calls while they are off', floods.calls, 2],
  ['a member of a group', 'new key pairs, and what none of them opens', floods.keyPairs, 200],
  ['the creator of a group', 'thousands of removals of strangers', floods.removals, 100],
])('%s sends %s, and a friend is heard all the same', async (_who, _what, flood, count) => {
  await flood(scene, count);
  const { text, photo } = await hearFriend(scene);
  expect(text).toBeLessThan(Math.max(3 * quiet.text, ALWAYS_FINE_SECONDS));
  expect(photo).toBeLessThan(Math.max(3 * quiet.photo, ALWAYS_FINE_SECONDS));
});
