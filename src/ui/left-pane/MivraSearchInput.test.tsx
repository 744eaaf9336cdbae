import { fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import type { ConversationModelProps } from '../../state/conversation-props';
import { getEmptyConversationState } from '../../state/conversations';
import { MivraSearchInput } from './MivraSearchInput';

const search = vi.fn();
const type = (value: string) =>
  fireEvent.change(screen.getByRole('textbox'), { target: { value } });

beforeEach(() => {
  vi.useFakeTimers();
  search.mockClear();
});

function renderBox() {
  const conversationLookup = { a: { id: 'a' } as ConversationModelProps };
  const conversations = { ...getEmptyConversationState(), conversationLookup };
  return render(<MivraSearchInput search={search} />, createTestStore({ conversations }));
}

test('one search follows a pause in typing, for the text as it was typed', () => {
  const { store } = renderBox();
  for (const text of ['A', 'An', 'And', 'Anna ']) {
    type(text);
  }
  expect(store.getState().search.query).toBe('Anna ');
  vi.advanceTimersByTime(50);
  expect(search.mock.calls).toEqual([['Anna ']]);
  fireEvent.click(screen.getByLabelText('Clear search'));
  expect([store.getState().search.query, document.activeElement]).toMatchObject([
    '',
    { value: '', placeholder: 'Search people and groups' },
  ]);
});

test('Escape clears the box, and also what was still to be searched for', () => {
  const { store } = renderBox();
  type('Anna');
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Escape' });
  vi.advanceTimersByTime(50);
  expect([store.getState().search.query, search.mock.calls]).toEqual(['', []]);
});

test.each([
  ['a', 0],
  ['a ', 0],
  ['or', 1],
])('%j starts %i searches', (text, count) => {
  renderBox();
  type(text);
  vi.advanceTimersByTime(50);
  expect(search).toHaveBeenCalledTimes(count);
});

test('a search ends with its box', () => {
  const { store, unmount } = renderBox();
  type('Anna');
  unmount();
  expect(store.getState().search.query).toBe('');
});

test('without conversations there is nothing to search', () => {
  render(<MivraSearchInput search={search} />);
  expect(screen.queryByRole('textbox')).toBeNull();
});
