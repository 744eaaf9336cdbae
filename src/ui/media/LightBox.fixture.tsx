/*
 * Sets the stage for the light box in three states: among several pictures, alone, and with a type
 * that cannot be shown. Each fixture fills the store first and then renders the component, which
 * takes no props.
 */
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { drawPicture, makeAttachment } from '../../../tests/support/pictures';
import { showLightBox } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { LightBox } from './LightBox';

function show(store: MivraStore, contentTypes: readonly string[], first = 0, caption?: string) {
  const media = contentTypes.map((contentType, index) => ({
    index,
    contentType,
    objectURL: drawPicture(index),
    messageTimestamp: 0,
    messageSender: '',
    messageId: '',
    attachment: makeAttachment({ contentType, caption, path: `${index}` }),
  }));
  // The chosen attachment is a new object that shares only its path with an entry of the media: 1
  // gives path "1", that of the second picture.
  store.dispatch(showLightBox({ media, attachment: makeAttachment({ path: `${first}` }) }));
  return (
    <div style={{ height: 500 }}>
      <LightBox />
    </div>
  );
}

export default {
  'one of three': store => show(store, Array(3).fill('image/png'), 1, 'The jetty at six'),
  'the only one': store => show(store, ['image/png']),
  'one that cannot be shown': store => show(store, ['image/tiff', 'image/png']),
} satisfies Fixtures;
