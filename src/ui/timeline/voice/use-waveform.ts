/** How loud a recording is from beginning to end, and how long. */
import { useAudioPeaks, useEncryptedFileFetch } from '../../../state/media-hooks';
import type { PropsForAttachment } from '../../../state/message-props';

const BAR_COUNT = 75;
/** The name of the file, which is random. */
const FILE_NAME_LENGTH = 64;

export function useWaveform({ url, contentType = '', size }: PropsForAttachment) {
  const { urlToLoad } = useEncryptedFileFetch(url, contentType, false);
  const fileName = url.slice(-FILE_NAME_LENGTH);
  const waveform = useAudioPeaks(urlToLoad, BAR_COUNT, fileName, size);
  // Its waveform may be known from the days when the file was still there.
  const isLost = urlToLoad !== '' && !urlToLoad.startsWith('blob:');
  return { ...waveform, isUnreadable: waveform.isUnreadable || isLost };
}
