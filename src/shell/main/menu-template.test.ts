import { expect, test, vi } from 'vitest';
import messages from '../../../_locales/en/messages.json';
import { createTemplate } from './menu-template';

const create = (platform: string) =>
  createTemplate(
    {
      platform,
      showDebugLog: vi.fn(),
      openReleaseNotes: vi.fn(),
      openSupportPage: vi.fn(),
      showAbout: vi.fn(),
      showWindow: vi.fn(),
    },
    messages,
  );

/** A line is a dash. */
const textsOf = (platform: string) =>
  create(platform).map(({ label, items }) => [
    label,
    items.map(item => ('type' in item ? '-' : item.label)).join(' '),
  ]);

const EDIT = ['&Edit', 'Undo Redo - Cut Copy Paste Delete Select all'];
const VIEW = [
  '&View',
  'Actual Size Zoom In Zoom Out - Toggle Full Screen - Debug Log - Toggle Developer Tools',
];

test('on macOS the program has a menu of its own, and the window menu more entries', () => {
  expect(textsOf('linux')).toEqual([
    ['&File', '- Quit Mivra'],
    EDIT,
    VIEW,
    ['&Window', 'Minimize'],
    ['&Help', 'Go to Release Notes - Go to Support Page - About'],
  ]);
  expect(textsOf('darwin')).toEqual([
    ['Mivra', 'About - - Hide Hide Others Show All - Quit Mivra'],
    EDIT,
    VIEW,
    ['&Window', 'Close Window Minimize Zoom Show'],
    ['&Help', 'Go to Release Notes - Go to Support Page'],
  ]);
});
