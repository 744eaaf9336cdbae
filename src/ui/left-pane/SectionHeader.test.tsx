/*
 * Renders the header over a test store and reads what it shows: the heading, and whether there is
 * a button back. State is set by the same actions that the program dispatches, so the selectors
 * take part in the test.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../../../tests/support/render';
import { createTestStore } from '../../../tests/support/stage';
import { SectionType, setOverlayMode, showLeftPaneSection } from '../../state/section';
import { LeftPaneSectionHeader } from './SectionHeader';

test.each([
  [SectionType.Contact, 'Contacts'],
  [SectionType.Settings, 'Settings'],
  [SectionType.NewChat, 'Mivra'],
])('over section %i stands "%s"', (section, title) => {
  const store = createTestStore();
  store.dispatch(showLeftPaneSection(section));
  render(<LeftPaneSectionHeader />, store);
  expect(screen.getByRole('heading').textContent).toBe(title);
  // The query form gives null where the get form would throw.
  expect(screen.queryByLabelText('Back')).toBeNull();
});

test('from those who wait for an answer a button leads back to the chats', () => {
  const store = createTestStore();
  store.dispatch(setOverlayMode('message-requests'));
  render(<LeftPaneSectionHeader />, store);
  expect(screen.getByRole('heading').textContent).toBe('Message Requests');
  fireEvent.click(screen.getByLabelText('Back'));
  expect(store.getState().section.overlayMode).toBeUndefined();
  // The click clears the overlay mode alone; the section stays, and having no title of its own it
  // shows the name of the program.
  expect(screen.getByRole('heading').textContent).toBe('Mivra');
});
