import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { makeAttachment } from '../../../../tests/support/pictures';
import { render } from '../../../../tests/support/render';
import { saveOrFetchAttachment } from '../../../messaging/actions/save-attachment';
import { getLightBoxOptions } from '../../../state/conversation-list';
import { MediaGallery } from './MediaGallery';

vi.mock('../../../messaging/actions/save-attachment');

const makeItems = (count: number, contentType: string) =>
  Array.from({ length: count }, (_, index) => ({
    index,
    contentType,
    thumbnailObjectUrl: 'small',
    messageTimestamp: new Date(2018, 3, 12).getTime(),
    messageSender: 'maren',
    messageId: 'm',
    attachment: makeAttachment({ contentType, path: `${index}`, fileName: `${index}.pdf` }),
  }));

test('a picture opens with all others beside it', () => {
  const media = makeItems(5, 'image/png');
  const { store } = render(<MediaGallery media={media} documents={[]} />);
  fireEvent.click(screen.getAllByRole('button')[2] as HTMLElement);
  expect(getLightBoxOptions(store.getState())).toEqual({ media, attachment: media[2]?.attachment });
});

test('of thousands only those are decrypted that the user comes near to', () => {
  let comeNear = () => {};
  class Observer {
    constructor(report: (entries: readonly { readonly isIntersecting: boolean }[]) => void) {
      comeNear = () => report([{ isIntersecting: true }]);
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('IntersectionObserver', Observer);
  render(<MediaGallery media={makeItems(1600, 'image/png')} documents={[]} />);
  const count = () => screen.getAllByRole('button').length;
  expect(count()).toBe(30);
  act(() => comeNear());
  expect(count()).toBe(60);
});

test('a picture that does not load can be opened still', () => {
  const { store } = render(<MediaGallery media={makeItems(1, 'image/png')} documents={[]} />);
  fireEvent.error(screen.getByRole('presentation'));
  fireEvent.click(screen.getByRole('button'));
  expect(getLightBoxOptions(store.getState())).toBeDefined();
});

test('documents have a page of their own, and a click saves one', () => {
  const documents = makeItems(2, 'application/pdf');
  render(<MediaGallery media={[]} documents={documents} fullView />);
  screen.getByText('No media');
  fireEvent.click(screen.getByRole('tab', { name: 'Documents' }));
  screen.getAllByText('Thu, Apr 12, 2018');
  fireEvent.click(screen.getByText('1.pdf'));
  expect(saveOrFetchAttachment).toHaveBeenCalledWith(
    expect.objectContaining({ messageId: 'm', attachments: [documents[1]?.attachment] }),
    0,
  );
});
