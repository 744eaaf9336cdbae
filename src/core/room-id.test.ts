import { expect, test } from 'vitest';
import { getOpenGroupV2FromConversationId, isOpenGroupV2 } from './room-id';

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
