import { expect, test } from 'vitest';
import { describeSharedContacts, readSharedContacts } from './shared-contacts';

test.each<[string | undefined, string[]]>([
  ['["Maren","Emil"]', ['Maren', 'Emil']],
  ['["Maren",{"a":1}]', []],
  ['{"length":2}', []],
  ['[', []],
  ['null', []],
  [undefined, []],
])('%j holds the names %j', (name, names) =>
  expect(readSharedContacts({ name })).toEqual({ addresses: [], names }),
);

test('an id stands in for a name that is missing', () => {
  const address = '["c7a","c7b","c7c"]';
  const { names } = readSharedContacts({ address, name: '["\u202eneraM"," "]' });
  expect(names).toEqual(['neraM', 'c7b', 'c7c']);
});

test.each([
  ['[]', ''],
  ['["Maren"]', 'Maren'],
  ['["Maren","Emil"]', 'Maren and 1 other'],
  ['["מרן 2","Emil"]', '\u2068מרן 2\u2069 and 1 other'],
  ['["Maren","Emil","Priya"]', 'Maren and 2 others'],
])('%s reads %j', (name, text) => expect(describeSharedContacts({ name })).toBe(text));
