/**
 * Lets a hidden window load sounds and videos: the ring tone of a call, a film that a contact sent. The browser puts that
 * off until the page has played something. A stream plays at once, since there is nothing to load.
 */
export async function loadMediaWhileHidden(): Promise<void> {
  const canvas = document.createElement('canvas');
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1);
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = canvas.captureStream();
  await video.play();
  video.srcObject = null;
}
