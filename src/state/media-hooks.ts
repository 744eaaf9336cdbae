/** What a component shows or plays: encrypted files, and the shape of a recording. */
import { useEffect, useRef, useState } from 'react';
import { DEFAULT_MIN_AUDIO_MEMORY_SIZE } from '../core/constants';
import { log } from '../core/log';
import { perfEnd, perfStart } from '../core/perf';
import { redactAttachmentUrl } from '../core/redact';
import { stateSurroundings, type Waveform } from './surroundings';

/** Gives the URL to show once the file is decrypted, and the last one until then. Avatars stay decrypted for longer. */
export function useEncryptedFileFetch(
  url: string,
  contentType: string,
  isAvatar: boolean,
): { urlToLoad: string; loading: boolean } {
  const { media } = stateSurroundings.get();
  const cachedUrl = media.getAlreadyDecryptedMediaUrl(url);
  const isReady = Boolean(cachedUrl) || !url;
  const [decrypted, setDecrypted] = useState<{ from?: string; urlToLoad: string }>({
    urlToLoad: '',
  });
  const shown = useRef({ url: '', urlToLoad: '' });
  useEffect(() => {
    if (isReady) {
      shown.current = { url, urlToLoad: cachedUrl ?? '' };
      return;
    }
    let isWanted = true;
    const mark = `getDecryptedMediaUrl-${url}`;
    perfStart(mark);
    stateSurroundings
      .get()
      .media.getDecryptedMediaUrl(url, contentType, isAvatar)
      .then(urlToLoad => {
        perfEnd(mark, mark);
        if (isWanted) {
          setDecrypted({ from: url, urlToLoad });
        }
      });
    return () => {
      isWanted = false;
    };
  }, [isReady, cachedUrl, url, contentType, isAvatar]);
  if (isReady) {
    return { urlToLoad: cachedUrl ?? '', loading: false };
  }
  if (decrypted.from !== url && shown.current.url === url) {
    // It was cleaned up while it shows. What the element has of it stays until it is decrypted again.
    return { urlToLoad: shown.current.urlToLoad, loading: false };
  }
  return { urlToLoad: decrypted.urlToLoad, loading: decrypted.from !== url };
}

/** In place of 0: players divide by it. */
const NO_DURATION = 1e-23;

/** `slicedSrc` names the file in the cache of waveforms, `size` is in bytes. */
export function useAudioPeaks(
  audioUrl: string | undefined,
  barCount: number,
  slicedSrc: string,
  size: number,
): Waveform & { readonly hasPeaks: boolean; readonly isUnreadable: boolean } {
  const [waveform, setWaveform] = useState<Waveform>();
  const [unreadableUrl, setUnreadableUrl] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rest tells of the same file
  useEffect(() => {
    if (!audioUrl) {
      return;
    }
    if (size < DEFAULT_MIN_AUDIO_MEMORY_SIZE) {
      log.info('MessageAudio: memory size is too low');
      return;
    }
    let isWanted = true;
    log.info('MessageAudio: loading audio and computing waveform');
    stateSurroundings
      .get()
      .media.computePeaks(audioUrl, barCount, slicedSrc)
      .then(({ peaks, duration }) => {
        if (isWanted) {
          setWaveform({ peaks, duration: Math.max(duration, NO_DURATION) });
        }
      })
      .catch(error => {
        log.error(
          'MessageAudio: computePeaks error,corrupted URL ',
          redactAttachmentUrl(audioUrl),
          error,
        );
        setUnreadableUrl(audioUrl);
      });
    return () => {
      isWanted = false;
    };
  }, [audioUrl, barCount]);
  return {
    duration: waveform?.duration ?? NO_DURATION,
    hasPeaks: waveform !== undefined,
    isUnreadable: audioUrl !== undefined && audioUrl === unreadableUrl,
    peaks: waveform?.peaks ?? Array(barCount).fill(0),
  };
}
