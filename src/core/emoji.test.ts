import data from '@emoji-mart/data';
import { expect, test } from 'vitest';
import { type EmojiData, getEmojiName, getEmojiSizeClass, isEmoji, learnEmojiNames } from './emoji';

test('an emoji has its name in every skin tone', () => {
  const skins = [{ native: '👍' }, { native: '👍🏽' }];
  learnEmojiNames({ emojis: { '+1': { name: 'Thumbs Up', skins } } });
  expect(getEmojiName('👍🏽')).toBe('Thumbs Up');
});

test.each([
  [undefined, 'small'],
  ['hello 😀', 'small'],
  [' 😀 ', 'jumbo'],
  ['😀😀', 'jumbo'],
  ['😀 😀 😀', 'large'],
  ['😀😀😀😀😀', 'medium'],
  ['😀😀😀😀😀😀😀', 'small'],
])('%j is shown %s', (text, size) => expect(getEmojiSizeClass(text)).toBe(size));

test('every emoji of the picker is one, and no other text', () => {
  const all = Object.values((data as EmojiData).emojis).flatMap(({ skins }) => skins);
  expect(all.filter(({ native }) => !isEmoji(native))).toEqual([]);
  expect(['', 'W', '1', '🐳🐳', '🐳!', '\u202e🐳', '\u200d'].filter(isEmoji)).toEqual([]);
});
