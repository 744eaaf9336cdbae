/**
 * A recording plays on where its chat is left. When its message disappears or is deleted it ends: nothing would be left to
 * stop it.
 */
import { useEffect } from 'react';
import { DURATION } from '../../../core/constants';
import { log } from '../../../core/log';
import { sleepFor } from '../../../core/promises';
import { getMessageById } from '../../../messaging/conversations/load-messages';
import { useAudioPlayer } from '../../media/AudioPlayer';

/** Nobody tells what becomes of a message that is not on screen. */
const CHECK_INTERVAL_MS = 5 * DURATION.SECONDS;

export function useEndWithMessage(playId: string): void {
  const { currentPlayingId, audioRef, handleAudioEnded } = useAudioPlayer();
  const isCurrent = currentPlayingId === playId;
  useEffect(() => {
    const audio = audioRef.current;
    const source = audio?.getAttribute('src');
    if (!isCurrent || !audio || !source) {
      return;
    }
    const isStillThis = () => audio.getAttribute('src') === source;
    const watch = async () => {
      while (!(await isGone(playId))) {
        await sleepFor(CHECK_INTERVAL_MS);
        if (audio.paused || !isStillThis()) {
          return;
        }
      }
      if (isStillThis()) {
        audio.pause();
        handleAudioEnded();
      }
    };
    return () => {
      if (isStillThis()) {
        watch().catch(error => log.error('A recording may outlive its message:', error));
      }
    };
  }, [isCurrent, audioRef, playId, handleAudioEnded]);
}

async function isGone(playId: string): Promise<boolean> {
  const [messageId = ''] = playId.split(' ');
  const message = await getMessageById(messageId);
  return !message || Boolean(message.get('isDeleted'));
}
