/** After a recording comes the next one of the same sender, if the user wants that. */
import { useCallback } from 'react';
import { useStore } from 'react-redux';
import { log } from '../../../core/log';
import { isAudio } from '../../../messaging/attachments/kinds';
import { setNextMessageToPlayId } from '../../../state/conversations';
import type { StoreState } from '../../../state/store';
import { getSortedMessagesOfSelectedConversation } from '../../../state/timeline';
import { getAudioAutoplay } from '../../../state/user-config';
import { useAudioPlayer } from '../../media/AudioPlayer';

const BEEP_VOLUME = 0.2;
const BEEP_MS = 500;

export function usePlayNext(messageId: string): () => void {
  const store = useStore<StoreState>();
  const { audioRef } = useAudioPlayer();
  return useCallback(() => {
    const next = findNextToPlay(store.getState(), messageId);
    if (next) {
      const beep = new Audio('sound/new_message.mp3');
      beep.volume = BEEP_VOLUME;
      beep.play().catch(error => log.warn('Beep sound failed to play:', error));
      setTimeout(() => {
        // Unless the user has chosen another one meanwhile.
        if (!audioRef.current?.hasAttribute('src')) {
          store.dispatch(setNextMessageToPlayId(next));
        }
      }, BEEP_MS);
    }
  }, [store, audioRef, messageId]);
}

/** Only the very next message counts. */
export function findNextToPlay(state: StoreState, messageId: string): string | undefined {
  const messages = getSortedMessagesOfSelectedConversation(state);
  const index = messages.findIndex(({ propsForMessage }) => propsForMessage.id === messageId);
  const ended = messages[index]?.propsForMessage;
  const next = messages[index - 1]?.propsForMessage;
  const [recording] = next?.attachments ?? [];
  const isNext =
    next?.sender === ended?.sender && isAudio(recording?.contentType) && getAudioAutoplay(state);
  return isNext ? next?.id : undefined;
}
