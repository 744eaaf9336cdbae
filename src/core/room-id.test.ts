import { expect, test } from 'vitest';
import {
  getOpenGroupV2ConversationId,
  getOpenGroupV2FromConversationId,
  isOpenGroupV2,
  parseOpenGroupV2,
} from './room-id';

test.each([
  ['publicChat:main@http://rooms.test', true],
  ['publicChat:main@127.0.0.1:8080', true],
  ['publicChat:main@http://localhost', false],
  ['publicChat:ma in@http://rooms.test', false],
  [`publicChat:${'a'.repeat(65)}@http://rooms.test`, false],
  [`c7${'a'.repeat(64)}`, false],
])('%s is the id of a room: %s', (id, isRoom) => expect(isOpenGroupV2(id)).toBe(isRoom));

test('takes the id of a room apart', () => {
  expect(getOpenGroupV2FromConversationId('publicChat:main@https://rooms.test:8080')).toEqual({
    roomId: 'main',
    serverUrl: 'https://rooms.test:8080',
  });
  expect(() => getOpenGroupV2FromConversationId('c7')).toThrow('Not a v2 Social group convo id');
});

test.each([
  ['', 'http://rooms.test', 'Invalid roomId'],
  ['a'.repeat(65), 'http://rooms.test', 'Invalid roomId'],
  ['plop#1234', 'nowhere', 'Invalid roomId'],
  ['plop1234', 'opengroup', 'Invalid serverUrl'],
])('room %j on %j has no id: %s', (roomId, serverUrl, error) =>
  expect(() => getOpenGroupV2ConversationId(serverUrl, roomId)).toThrow(error),
);

const KEY = 'ab'.repeat(32);

test.each([
  ['  Rooms.test/Main?public_key=AB', 'https://rooms.test', 'main'],
  ['http://rooms.test:8080/1?public_key=ab', 'http://rooms.test:8080', '1'],
  ['https://rooms.test:443/a_b-c?public_key=ab', 'https://rooms.test', 'a_b-c'],
])('%j leads to a room', (start, serverUrl, roomId) =>
  expect(parseOpenGroupV2(`${start}${KEY.slice(2)} `)).toEqual({
    serverUrl,
    roomId,
    serverPublicKey: KEY,
  }),
);

test.each([
  `http://rooms/main?public_key=${KEY}`,
  `http://rooms.test:0/main?public_key=${KEY}`,
  `http://rooms.test:99999/main?public_key=${KEY}`,
  `http://rooms.test/${'a'.repeat(65)}?public_key=${KEY}`,
  `http://rooms.test/main/?public_key=${KEY}`,
  `http://rooms.test/main?public_key=${KEY}&more=1`,
  `http://rooms.test/main?public_key=${KEY.slice(1)}`,
])('%j leads nowhere', address => expect(parseOpenGroupV2(address)).toBeUndefined());
