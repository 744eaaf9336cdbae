/*
 * Checks the list of staged files together with the caption editor and the store. A small
 * connected component feeds the list from a test store, so clicks change the state and the state
 * changes the list, as when it is in use. Tests whose files are all there from the start use the
 * show helper; those that add files later keep a store of their own and wrap each dispatch in act,
 * so that effects have run before the next check.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { useSelector } from 'react-redux';
import { expect, test, vi } from 'vitest';
import { render } from '../../../../tests/support/render';
import { createTestStore } from '../../../../tests/support/stage';
import {
  addStagedAttachmentsInConversation,
  getStagedAttachmentsState,
  removeStagedAttachmentInConversation,
  type StagedAttachment,
} from '../../../state/staged-attachments';
import type { StoreState } from '../../../state/store';
import { StagedAttachmentList } from './StagedAttachmentList';

/**
 * The cast lets the fields that the list does not need stay out. The url must not be empty, or a
 * picture would be drawn as a generic file.
 */
const stage = (fileName: string, contentType = 'image/png') =>
  ({ file: new File([], fileName), fileName, contentType, url: fileName }) as StagedAttachment;

/**
 * Undefined as long as nothing was staged for this conversation, hence the empty array in
 * Connected.
 */
const read = (state: StoreState) => getStagedAttachmentsState(state).stagedAttachments.maren;

function Connected() {
  return (
    <StagedAttachmentList
      conversationKey="maren"
      attachments={useSelector(read) ?? []}
      onAddAttachment={() => {}}
    />
  );
}

/**
 * Gives a function rather than the files, so that a test reads the state as it is after its
 * clicks.
 */
function show(...newAttachments: StagedAttachment[]) {
  const store = createTestStore();
  store.dispatch(addStagedAttachmentsInConversation({ conversationKey: 'maren', newAttachments }));
  render(<Connected />, store);
  return () => read(store.getState());
}

const click = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

test('one of several pictures gets a caption', () => {
  // The two methods are put onto the URL constructor itself, so it can still be called as before.
  vi.stubGlobal(
    'URL',
    Object.assign(URL, { createObjectURL: () => 'blob:', revokeObjectURL() {} }),
  );
  // Two are needed: a picture that stands alone cannot be clicked for a caption.
  const getStaged = show(stage('a.png'), stage('b.png'));
  click('Draft image attachment: b.png');
  const field = screen.getByRole('textbox', { name: 'Add a caption...' });
  expect(screen.getByRole('button', { name: 'Save' }).getAttribute('aria-disabled')).toBe('true');
  fireEvent.change(field, { target: { value: 'The jetty' } });
  click('Save');
  expect(getStaged()?.map(({ caption }) => caption)).toEqual([undefined, 'The jetty']);
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('a caption ends with its file, though the next one has the same name', () => {
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:');
  vi.spyOn(URL, 'revokeObjectURL').mockReturnValue();
  const store = createTestStore();
  const add = (...newAttachments: StagedAttachment[]) =>
    act(() =>
      store.dispatch(
        addStagedAttachmentsInConversation({ conversationKey: 'maren', newAttachments }),
      ),
    );
  render(<Connected />, store);
  add(stage('image.png'), stage('b.png'));
  click('Draft image attachment: image.png');
  // Takes the file out through the store, past the open editor, much as sending does.
  act(() =>
    store.dispatch(
      removeStagedAttachmentInConversation({ conversationKey: 'maren', filename: 'image.png' }),
    ),
  );
  // If the list still remembered the name, the editor would open again here, for a file nobody has
  // chosen.
  add(stage('image.png'));
  expect(screen.queryByRole('dialog')).toBeNull();
});

// The names are compared in document order. Add is missing beside the PDF, since it is offered
// only where all files are visual, and a single picture has no button for a caption.
test.each([
  [[stage('a.png')], ['Remove', 'Add']],
  [[stage('a.mp4', 'video/mp4')], ['Remove', 'Add']],
  [[stage('a.pdf', 'application/pdf')], ['Remove']],
])('what can be done with a single file', (staged, names) => {
  const getStaged = show(...staged);
  expect(screen.getAllByRole('button').map(it => it.getAttribute('aria-label'))).toEqual(names);
  click('Remove');
  expect(getStaged()).toEqual([]);
  expect(screen.queryByRole('button')).toBeNull();
});

test('what was added last is in view, and the wheel leads to the others, which stay there when one goes', () => {
  // Without a layout the width would be 0, and scrolling to the end could not be told from staying
  // at the start.
  vi.spyOn(Element.prototype, 'scrollWidth', 'get').mockReturnValue(700);
  const store = createTestStore();
  const add = (...newAttachments: StagedAttachment[]) =>
    act(() =>
      store.dispatch(
        addStagedAttachmentsInConversation({ conversationKey: 'maren', newAttachments }),
      ),
    );
  render(<Connected />, store);
  add(stage('a.png'), stage('b.png'));
  const rail = screen.getByRole('button', { name: 'Add' }).parentElement as HTMLElement;
  // The count rose from 0 to 2, so the rail went to its full width of 700. The wheel then takes it
  // back by 700, and the removal lowers the count to 1, which must not scroll it again.
  expect(rail.scrollLeft).toBe(700);
  fireEvent.wheel(rail, { deltaY: -700 });
  expect(rail.scrollLeft).toBe(0);
  fireEvent.click(screen.getAllByRole('button', { name: 'Remove' })[0] as HTMLElement);
  expect(rail.scrollLeft).toBe(0);
});
