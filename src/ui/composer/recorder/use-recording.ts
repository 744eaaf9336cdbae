/** One recording, from the microphone's start to its end. It ends with the component that shows it. */
import { useEffect, useRef, useState } from 'react';
import { useDispatch } from 'react-redux';
import { CONVERSATION, DEFAULT_MIN_AUDIO_MEMORY_SIZE, DURATION } from '../../../core/constants';
import { log } from '../../../core/log';
import {
  type MicrophoneRecorder,
  startRecording,
  type VoiceRecording,
} from '../../../messaging/attachments/recording/microphone';
import { ToastUtils } from '../../../state/toasts';
import { updateIsCurrentlyRecording } from '../../../state/user-config';

/** Seconds. */
const MIN_DURATION = 1;

/** `onNothing` is called when there will be no recording: the microphone failed, or it was too short. */
export function useRecording(onNothing: () => void) {
  const dispatch = useDispatch();
  const microphone = useRef<MicrophoneRecorder | 'starting' | 'done'>('starting');
  const [isListening, setIsListening] = useState(false);
  const [recording, setRecording] = useState<VoiceRecording>();
  const isOver = recording !== undefined;

  function fail(error: unknown) {
    log.error('A recording failed:', error);
    ToastUtils.pushRecordingFailed();
    onNothing();
  }
  async function stop() {
    const recorder = microphone.current;
    microphone.current = 'done';
    if (recorder === 'done') {
      return;
    }
    try {
      const recorded = recorder === 'starting' ? undefined : await recorder.stop();
      if (recorded && isWorthKeeping(recorded)) {
        setRecording(recorded);
      } else {
        onNothing();
      }
    } catch (error) {
      fail(error);
    }
  }
  const latest = useRef({ fail, stop });
  useEffect(() => {
    latest.current = { fail, stop };
  });

  useEffect(() => {
    const stopNow = () => latest.current.stop();
    const timer = setTimeout(stopNow, CONVERSATION.MAX_VOICE_MESSAGE_DURATION * DURATION.SECONDS);
    let isWanted = true;
    let started: MicrophoneRecorder | undefined;
    startRecording().then(
      recorder => {
        started = recorder;
        if (isWanted) {
          microphone.current = recorder;
          recorder.begun.then(() => setIsListening(true));
          recorder.ended.then(stopNow, stopNow);
        } else {
          recorder.cancel();
        }
      },
      error => isWanted && latest.current.fail(error),
    );
    return () => {
      isWanted = false;
      clearTimeout(timer);
      started?.cancel();
    };
  }, []);

  // No voice note plays meanwhile.
  useEffect(() => {
    if (!isOver) {
      dispatch(updateIsCurrentlyRecording(true));
      return () => void dispatch(updateIsCurrentlyRecording(false));
    }
  }, [isOver, dispatch]);

  return { isListening, recording, stop };
}

const isWorthKeeping = ({ blob, duration }: VoiceRecording) =>
  blob.size >= DEFAULT_MIN_AUDIO_MEMORY_SIZE && duration >= MIN_DURATION;
