/** What was shared in a conversation; nothing until that is known. What comes while it shows appears soon. */
import { useEffect, useState } from 'react';
import { log } from '../../../core/log';
import {
  getMediaGalleryProps,
  type SharedFiles,
} from '../../../messaging/conversations/shared-files';

const REFRESH_MS = 10_000;

export function useSharedFiles(conversationId: string): SharedFiles | undefined {
  const [files, setFiles] = useState<SharedFiles>();
  useEffect(() => {
    let isWanted = true;
    async function load() {
      const loaded = await getMediaGalleryProps(conversationId);
      if (isWanted) {
        setFiles(before => (JSON.stringify(before) === JSON.stringify(loaded) ? before : loaded));
      }
    }
    const loadSafely = () =>
      load().catch(error => log.error('What was shared could not be read:', error));
    loadSafely();
    const timer = setInterval(loadSafely, REFRESH_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [conversationId]);
  return files;
}
