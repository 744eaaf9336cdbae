import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../../tests/support/render';
import { createTestStore, OUR_ID } from '../../../../tests/support/stage';
import type { ConversationModelProps } from '../../../state/conversation-props';
import { getEmptyConversationState } from '../../../state/conversations';
import { MessageBody } from './MessageBody';

/** The markup alone: sizes, classes and addresses have tests of their own. */
function drawn(text: string, props: Partial<Parameters<typeof MessageBody>[0]> = {}): string {
  const { container, unmount } = render(<MessageBody text={text} {...props} />);
  const html = container.querySelector('.text-selectable')?.innerHTML ?? '';
  unmount();
  return html.replace(/<\/?span[^>]*>/g, '').replace(/ (class|role|tabindex)="[^"]*"/g, '');
}

const FENCE = '```';

test.each([
  ['of many pages', '*bold* some more words\n'.repeat(1000)],
  ['of hundreds of links', 'a.io '.repeat(600)],
])('a text %s is shown as it was written', (_what, text) => expect(drawn(text)).toBe(text));

test('a long block of code is one', () => {
  const code = 'a_b.c *= 2;\n'.repeat(400);
  expect(drawn(`${FENCE}\n${code}${FENCE}`)).toBe(`<pre>${code.trim()}</pre>`);
});

test.each([
  ['*bold*', '<strong>bold</strong>'],
  ['a*b*c', 'a*b*c'],
  ['(*x*).', '(<strong>x</strong>).'],
  ['**x**', '*<strong>x</strong>*'],
  ['a *  * b', 'a *  * b'],
  ['a*b* *c*', 'a*b* <strong>c</strong>'],
  ['*a _b* c_', '<strong>a _b</strong> c_'],
  ['*_x_*', '<strong><em>x</em></strong>'],
  ['`*x*` ~y~', '<code>*x*</code> <del>y</del>'],
])('inside a line, %j is %s', (text, html) => expect(drawn(text)).toBe(html));

test.each([
  ['- a\n* b', '<ul><li>a</li></ul><ul><li>b</li></ul>'],
  ['-a', '-a'],
  ['- ', '<ul><li></li></ul>'],
  ['1. a\n5. b', '<ol start="1"><li>a</li></ol><ol start="5"><li>b</li></ol>'],
  ['1.5 kg', '1.5 kg'],
  ['> note', '<blockquote>note</blockquote>'],
  ['- one\u2028two', '<ul><li>one\u2028two</li></ul>'],
  ['1. one\rtwo', '<ol start="1"><li>one\rtwo</li></ol>'],
  ['> one\u2028two', '<blockquote>one\u2028two</blockquote>'],
  ['>note', '&gt;note'],
  ['a\n\nb', 'a<br><br>b'],
  ['a\n \nb', 'a<br><br><br>b'],
  [`${FENCE}js\ncode\n${FENCE}`, '<pre>code</pre>'],
  [`intro\n${FENCE}\n*x*\n${FENCE}\noutro`, 'intro<br><pre>*x*</pre>outro'],
  [`${FENCE}\ncode`, '<pre>code</pre>'],
  [`run ${FENCE}a *b*${FENCE} now`, 'run <pre>a *b*</pre> now'],
  [
    `a\nb\n\nc\n- d\n- e\n${FENCE}\ncode`,
    'a<br>b<br><br>c<ul><li>d</li><li>e</li></ul><pre>code</pre>',
  ],
  [`a\n${FENCE}never code`, `a<br>${FENCE}never code`],
  ['````', ''],
])('over whole lines, %j is %s', (text, html) => expect(drawn(text)).toBe(html));

test.each([
  ['see https://one.org now', 'see <a>https://one.org</a> now'],
  ['ftp://one.org', 'ftp://one.org'],
  ['https://me@one.org', 'https://me@one.org'],
  ['*see https://one.org*', '<strong>see <a>https://one.org</a></strong>'],
  ['- https://one.org more', '<ul><li><a>https://one.org</a></li></ul> more'],
  ['x\n3. https://one.org', 'x<br><ol start="3"><li><a>https://one.org</a></li></ol>'],
])('with a link, %j is %s', (text, html) => expect(drawn(text)).toBe(html));

test('a preview stays on one line, and has no links', () => {
  const preview = { isConvoListItem: true, disableLinks: true };
  expect(drawn('> note https://one.org', preview)).toBe(' Quote Message ');
  expect(drawn(`${FENCE} https://one.org`, preview)).toBe(`${FENCE} https://one.org`);
});

test.each([
  ['👍', '2em'],
  ['👍👍👍', '1.8em'],
  ['👍 yes', '1.1em'],
])('%s is drawn in %s', (text, size) => {
  render(<MessageBody text={text} />);
  expect(screen.getByText(text).style.fontSize).toBe(size);
});

test('mentions are names, in groups only', () => {
  const known = `c7${'a'.repeat(64)}`;
  const unknown = `c7${'b'.repeat(64)}`;
  const conversationLookup = Object.fromEntries(
    [
      { id: known, profileName: 'Maren' },
      { id: OUR_ID, profileName: 'Jonas' },
    ].map(props => [props.id, { ...props, isPrivate: true } as ConversationModelProps]),
  );
  const store = createTestStore({
    conversations: { ...getEmptyConversationState(), conversationLookup },
  });
  const text = `@${known} @${OUR_ID} @${unknown}`;
  const { container, rerender } = render(<MessageBody text={text} isGroup />, store);
  expect(container.textContent).toBe('@Maren @You (...bbbbbb)');
  // Whichever way a name runs, the text around it keeps its own.
  const names = [...container.querySelectorAll('bdi')].map(name => name.textContent);
  expect(names).toEqual(['@Maren', '@You', '(...bbbbbb)']);
  rerender(<MessageBody text={text} />);
  expect(container.textContent).toBe(text);
});

test.each([
  ['a click', () => userEvent.click(screen.getByRole('link'))],
  [
    'the middle button',
    () => userEvent.pointer({ keys: '[MouseMiddle]', target: screen.getByRole('link') }),
  ],
  ['Enter', () => userEvent.keyboard('{Tab}{Enter}')],
])('a link asks before %s opens it', async (_name, open) => {
  const store = createTestStore();
  vi.stubGlobal('inboxStore', store);
  render(<MessageBody text="https://one.org/?a=1&b=<" />, store);
  await open();
  expect(store.getState().modals.confirmModal).toMatchObject({
    message: 'Are you sure you want to open https://one.org/?a=1&amp;b= in your browser?',
  });
});
