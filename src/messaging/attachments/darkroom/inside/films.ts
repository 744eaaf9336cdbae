/** The first picture of a film; no other is decoded. */
import { VideoSampleSink } from 'mediabunny';
import type { PictureReport, PrintSize } from '../channel';
import { openMedia, tryPlayer } from './media';
import { assertDecodable, makePrints } from './prints';

export async function describeFilm(
  film: Blob,
  sizes: readonly PrintSize[],
): Promise<PictureReport> {
  const input = openMedia(film);
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) {
      throw new Error('A film has no pictures');
    }
    assertDecodable(await track.getCodedWidth(), await track.getCodedHeight());
    // The hardware belongs to all windows.
    const sink = new VideoSampleSink(track, { hardwareAcceleration: 'prefer-software' });
    const picture = await sink.getSample(await track.getFirstTimestamp());
    if (!picture) {
      throw new Error('A film has no first picture');
    }
    const { displayWidth: width, displayHeight: height } = picture;
    const draw = (context: OffscreenCanvasRenderingContext2D) =>
      picture.drawWithFit(context, { fit: 'cover' });
    const prints = makePrints({ width, height, draw }, sizes);
    picture.close();
    await tryPlayer(film);
    return { width, height, prints, mayMove: false };
  } finally {
    input.dispose();
  }
}
