/** Whoever floods, waits alone: a friend is heard meanwhile. */
import { rm } from 'node:fs/promises';
import os from 'node:os';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startUser } from './support/accounts';
import {
  type Arrival,
  hearFriend,
  open,
  type Scene,
  startScene,
  type Way,
} from './support/flood-scene';
import * as floods from './support/floods';
import { endPrograms } from './support/program';

/** A text may just miss a poll. Floods that hold up others cost them more. */
const ALWAYS_FINE_SECONDS = 20;

let scene: Scene;
/** Without any flood. */
let quiet: Arrival;

beforeAll(async () => {
  scene = await startScene();
  await open(scene, 'chat');
  quiet = await hearFriend(scene, 'chat');
});
afterAll(async () => {
  await endPrograms();
  await rm(scene.state, { recursive: true });
});

/** Where there is more work than the machine has cores for, all takes longer. */
const getSlowness = () => Math.max(1, (os.loadavg()[0] ?? 1) / os.availableParallelism());

/** The friend writes in the room where it is its other members who would have to wait. */
test.each<[who: string, what: string, flood: floods.Flood, count: number, way?: Way]>([
  ['a contact', 'calls while they are off', floods.calls, 2],
  ['a contact', 'invitations into groups', floods.invitations, 500],
  ['the creator of a group', 'new key pairs', floods.keyPairs, 200],
  ['the creator of a group', 'thousands of removals of strangers', floods.removals, 100],
  ['a member of a room', 'pictures that take long', floods.slowPictures, 9],
  ['a member of a room', 'posts', floods.posts, 4000, 'room'],
  ["a room's server", 'one post', floods.copies, 3000, 'room'],
  ['a node', 'its oldest messages', floods.oldMessages, 100],
])(
  '%s sends %s again and again, and a friend is heard all the same',
  async (_who, _what, flood, count, way = 'chat') => {
    await open(scene, way);
    await flood(scene, count);
    const { text, photo } = await hearFriend(scene, way);
    const limit = Math.max(3 * quiet.photo, ALWAYS_FINE_SECONDS) * getSlowness();
    expect(text).toBeLessThan(limit);
    expect(photo).toBeLessThan(limit);
  },
);

/** Takes minutes: `MIVRA_ALL_FLOODS=1`. */
test.runIf(process.env.MIVRA_ALL_FLOODS)(
  'a friend is heard in time through five floods at once, also after a restart',
  async () => {
    const arrivals: Arrival[][] = [];
    for (let start = 0; start < 2; start += 1) {
      if (start > 0) {
        await scene.user.program.quit();
        scene.user = await startUser(scene.user);
      }
      await open(scene, 'chat');
      // The invitations come last: the friend writes behind them.
      await Promise.all([
        floods.keyPairs(scene, 250),
        floods.removals(scene, 300),
        floods.slowPictures(scene, 60),
      ]);
      await floods.oldMessages(scene, 100);
      await floods.invitations(scene, 2000);
      const heard: Arrival[] = [];
      while (heard.length < 4) {
        heard.push(await hearFriend(scene, 'chat'));
      }
      arrivals.push(heard);
      console.info(JSON.stringify(heard));
    }
    const all = arrivals.flat();
    expect(Math.max(...all.map(({ text }) => text))).toBeLessThan(20 * getSlowness());
    expect(Math.max(...all.map(({ photo }) => photo))).toBeLessThan(60 * getSlowness());
  },
);
