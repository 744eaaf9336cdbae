/** The ring tone: it plays while a call comes in, and while ours waits for an answer. */
import { log } from '../../core/log';
import { getIsCallRinging } from '../../state/calls';
import type { MivraStore } from '../../state/store';

const VOLUME = 0.6;

/** Answers a function that ends it. */
export function ringForCalls(store: MivraStore): () => void {
  let ringingAudio: HTMLAudioElement | undefined;
  let currentlyRinging = false;
  const setIsRinging = (isRinging: boolean) => {
    if (isRinging === currentlyRinging) {
      return;
    }
    currentlyRinging = isRinging;
    if (isRinging) {
      ringingAudio ??= createRingTone();
      ringingAudio.play().catch(error => log.info('The ring tone did not play:', error));
    } else if (ringingAudio) {
      ringingAudio.pause();
      ringingAudio.currentTime = 0;
    }
  };
  const follow = () => setIsRinging(getIsCallRinging(store.getState()));
  const unsubscribe = store.subscribe(follow);
  follow();
  return () => {
    unsubscribe();
    setIsRinging(false);
  };
}

function createRingTone(): HTMLAudioElement {
  const audio = new Audio('./sound/ringtone.mp3');
  audio.loop = true;
  audio.volume = VOLUME;
  return audio;
}
