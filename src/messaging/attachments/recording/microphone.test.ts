import { afterEach, expect, test, vi } from 'vitest';
import { startRecording, startRecordingWorker } from './microphone';

afterEach(() => vi.unstubAllGlobals());

test('a recording ends when its worker failed before the microphone had opened', async () => {
  const worker = Object.assign(new EventTarget(), { postMessage() {}, terminate() {} });
  startRecordingWorker.fill(() => worker as unknown as Worker);
  const getUserMedia = async () => {
    worker.dispatchEvent(Object.assign(new Event('error'), { message: 'no memory' }));
    return { getAudioTracks: () => [{}] };
  };
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  vi.stubGlobal('MediaStreamTrackProcessor', class {});
  const { ended } = await startRecording();
  await expect(ended).rejects.toThrow('no memory');
});
