import { expect, test } from 'vitest';
import { measureWork } from '../../../../tests/support/cpu-time';
import { makeConversation } from '../../../../tests/support/props';
import { render } from '../../../../tests/support/render';
import { createTestStore } from '../../../../tests/support/stage';
import { conversationAdded } from '../../../state/conversations';
import { getPlainText, MessageBodyHighlight } from './MessageBodyHighlight';

test.each([
  ['', ''],
  ['see the <<left>>cat<<right>>', 'see the [cat]'],
  ['<<left>>a<<right>> <<left>>b<<right>>, **not** <<left>>c<<right>> *d*', '[a] [b], not [c] *d*'],
  ['~~no~~ `x` <<left>>__cat__<<right>>s', 'no x [cat]s'],
  ['> a\n\nb * <<left>>cat<<right>>', 'a b [cat]'],
  ['no *term* https://one.org', 'no term https://one.org'],
])('%j reads %j', (text, shown) => {
  const { container } = render(<MessageBodyHighlight text={text} isGroup={false} />);
  for (const term of container.querySelectorAll('strong')) {
    term.textContent = `[${term.textContent}]`;
  }
  expect(container.textContent).toBe(shown);
  expect(container.querySelector('a')).toBeNull();
});

test('a mention reads as the name, in groups', () => {
  const store = createTestStore();
  const id = `c7${'a'.repeat(64)}`;
  const data = makeConversation({ id, profileName: 'Alice' });
  store.dispatch(conversationAdded({ id, data }));
  const text = `@${id} has a <<left>>cat<<right>>`;
  const { container } = render(<MessageBodyHighlight text={text} isGroup />, store);
  expect(container.textContent).toBe('@Alice has a cat');
});

test('a message full of markup does not halt the search that finds it', () => {
  const read = () => expect(getPlainText(`${'*_'.repeat(35_000)}cat`)).toBe('cat');
  expect(measureWork(read)).toBeLessThan(1000);
});
