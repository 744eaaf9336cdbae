/** The first frame of a video. */
import { callPictureWorker } from './picture-worker/bridge';

/** A PNG of the video's own size. */
export async function makeVideoScreenshot(video: Blob): Promise<Blob> {
  const url = URL.createObjectURL(video);
  const element = document.createElement('video');
  try {
    element.muted = true;
    element.preload = 'auto';
    const isReady = new Promise<void>((resolve, reject) => {
      // The frame is there from here on; a paused element shows it.
      element.onloadeddata = () => resolve();
      element.onerror = () =>
        reject(new Error(`A video cannot be played: ${element.error?.message}`));
    });
    element.src = url;
    await isReady;
    return await callPictureWorker('encodeFrame', await createImageBitmap(element));
  } finally {
    element.removeAttribute('src');
    element.load();
    URL.revokeObjectURL(url);
  }
}
