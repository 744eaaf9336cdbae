/**
 * A recording plays on where its chat is left. When its message disappears or is deleted it ends: nothing would be left to
 * stop it.
 */
import { useEffect } from 'react';
import { log } from '../../../core/log';
import { getMessageById } from '../../../messaging/conversations/load-messages';
import { useAudioPlayer } from '../../media/AudioPlayer';

export function useEndWithMessage(playId: string): void {
  const { currentPlayingId, audioRef, handleAudioEnded } = useAudioPlayer();
  const isCurrent = currentPlayingId === playId;
  useEffect(() => {
    const audio = audioRef.current;
    const source = audio?.getAttribute('src');
    if (!isCurrent || !audio || !source) {
      return;
    }
    async function endIfGone(playing: HTMLAudioElement) {
      if ((await isGone(playId)) && playing.getAttribute('src') === source) {
        playing.pause();
        handleAudioEnded();
      }
    }
    return () => {
      endIfGone(audio).catch(error => log.error('A recording may outlive its message:', error));
    };
  }, [isCurrent, audioRef, playId, handleAudioEnded]);
}

async function isGone(playId: string): Promise<boolean> {
  const [messageId = ''] = playId.split(' ');
  const message = await getMessageById(messageId);
  return !message || Boolean(message.get('isDeleted'));
}
