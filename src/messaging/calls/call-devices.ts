/**
 * Cameras, microphones and speakers of a call. A device is open only while the user has it on: once it is off it is
 * stopped, and a black picture or silence takes its place.
 */
import { log } from '../../core/log';
import { ToastUtils } from '../../state/toasts';
import {
  changeCallMedia,
  DEVICE_DISABLED_DEVICE_ID,
  getCallMedia,
  type MediaDeviceItem,
} from './call-media';
import {
  type CurrentCall,
  getCurrentCall,
  isCurrent,
  type MediaKind,
  type Outlet,
  type Placeholder,
  sendViaDataChannel,
} from './current-call';

/** Answers a function that ends it. */
export function followDevices(): () => void {
  navigator.mediaDevices.addEventListener('devicechange', learnDevices);
  return () => navigator.mediaDevices.removeEventListener('devicechange', learnDevices);
}

/** The browser is slow to answer for the first time. Whoever knows that a call may come can ask before it matters. */
export function learnDevices(): void {
  updateConnectedDevices().catch(error => log.warn('The devices are not known:', error));
}

async function updateConnectedDevices(): Promise<void> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  const listOf = (wanted: MediaDeviceKind) =>
    devices
      .filter(({ kind }) => kind === wanted)
      .map(({ deviceId, label }) => ({ deviceId, label }));
  changeCallMedia({
    camerasList: listOf('videoinput'),
    audioInputsList: listOf('audioinput'),
    audioOutputsList: listOf('audiooutput'),
  });
}

/**
 * Prepares the connection for our voice and picture, so that camera and microphone need no new negotiation later. Without
 * a microphone it sends nothing at all.
 */
export async function openMediaDevicesAndAddTracks(call: CurrentCall): Promise<void> {
  // Mostly they were asked for while it rang. Without a permission they have no ids yet.
  if (!getCallMedia().audioInputsList[0]?.deviceId) {
    await updateConnectedDevices();
  }
  if (!isCurrent(call)) {
    return;
  }
  const { audioInputsList, audioOutputsList } = getCallMedia();
  const speaker = audioOutputsList[0]?.deviceId;
  if (speaker) {
    void selectAudioOutputByDeviceId(speaker);
  }
  if (audioInputsList.length === 0) {
    ToastUtils.pushNoAudioInputFound();
    return;
  }
  const { peerConnection } = call;
  const stream = new MediaStream();
  for (const kind of ['audio', 'video'] as const) {
    const offered = peerConnection.getTransceivers().find(it => it.receiver.track.kind === kind);
    const transceiver = offered ?? peerConnection.addTransceiver(kind);
    transceiver.direction = 'sendrecv';
    transceiver.sender.setStreams(stream);
    call.outlets[kind] = { sender: transceiver.sender };
  }
  // It opens with the connection, unless the user turns it off before.
  changeCallMedia({ isAudioMuted: !audioInputsList[0]?.deviceId });
}

/** At the beginning only: whoever turns the microphone off stays unheard, however often the connection is lost. */
export function openMicrophone({ choices }: CurrentCall): void {
  const microphone = getCallMedia().audioInputsList[0]?.deviceId;
  if (microphone && choices.audio === 0) {
    void selectAudioInputByDeviceId(microphone);
  }
}

/** Takes a moment, so it comes after all that the other side waits for. */
export async function sendPlaceholders(call: CurrentCall): Promise<void> {
  const { audio, video } = call.outlets;
  if (!audio || !video) {
    return;
  }
  audio.placeholder = createSilence();
  video.placeholder = createBlackPicture();
  showOwnPicture(call);
  await Promise.all([audio, video].map(outlet => send(outlet, outlet.device)));
}

export async function selectCameraByDeviceId(deviceId: string): Promise<void> {
  if (!isInList(deviceId, getCallMedia().camerasList)) {
    return;
  }
  try {
    await choose('video', deviceId, isOn => changeCallMedia({ isLocalVideoStreamMuted: !isOn }));
  } catch (error) {
    tellFailure('selectCamera', error);
  }
  const call = getCurrentCall();
  if (call) {
    showOwnPicture(call);
    sendVideoStatusViaDataChannel(call);
  }
}

export async function selectAudioInputByDeviceId(deviceId: string): Promise<void> {
  if (!isInList(deviceId, getCallMedia().audioInputsList)) {
    return;
  }
  try {
    await choose('audio', deviceId, isOn => changeCallMedia({ isAudioMuted: !isOn }));
  } catch (error) {
    // Else the user would talk on unheard.
    tellFailure('selectMicrophone', error);
  }
}

function tellFailure(id: string, error: unknown): void {
  log.warn(`${id} failed:`, error);
  ToastUtils.pushToastError(id, error instanceof Error ? error.message : '');
}

export async function selectAudioOutputByDeviceId(deviceId: string): Promise<void> {
  if (isInList(deviceId, getCallMedia().audioOutputsList)) {
    changeCallMedia({ currentSelectedAudioOutput: deviceId });
  }
}

export function sendVideoStatusViaDataChannel(call: CurrentCall): void {
  sendViaDataChannel(call, { video: !getCallMedia().isLocalVideoStreamMuted });
}

const SELECT = { audio: selectAudioInputByDeviceId, video: selectCameraByDeviceId } as const;

const isInList = (deviceId: string, devices: readonly MediaDeviceItem[]) =>
  deviceId === DEVICE_DISABLED_DEVICE_ID || devices.some(device => device.deviceId === deviceId);

/**
 * Sends what the device takes, or what stands for it. It may open slowly: when the user has chosen otherwise by then, or the
 * call is over, it closes at once. `show` hears whether it is on.
 */
async function choose(
  kind: MediaKind,
  deviceId: string,
  show: (isOn: boolean) => void,
): Promise<void> {
  const call = getCurrentCall();
  const outlet = call?.outlets[kind];
  if (!call || !outlet) {
    throw new Error(`There is no call that could send ${kind}`);
  }
  call.choices[kind] += 1;
  const choice = call.choices[kind];
  const isWanted = () => isCurrent(call) && call.choices[kind] === choice;
  try {
    const device =
      deviceId === DEVICE_DISABLED_DEVICE_ID ? undefined : await openDevice(kind, deviceId);
    if (!isWanted()) {
      device?.stop();
      return;
    }
    if (device) {
      // As when it is unplugged: nobody shall believe that he is still heard or seen.
      device.onended = () => isWanted() && SELECT[kind](DEVICE_DISABLED_DEVICE_ID);
    }
    show(device !== undefined);
    await send(outlet, device);
  } catch (error) {
    if (isWanted()) {
      show(false);
      await send(outlet, undefined);
    }
    throw error;
  }
}

async function openDevice(
  kind: MediaKind,
  deviceId: string,
): Promise<MediaStreamTrack | undefined> {
  // An empty id stands for whichever device the browser takes.
  const wanted = deviceId ? { deviceId: { exact: deviceId } } : true;
  const stream = await navigator.mediaDevices.getUserMedia({ [kind]: wanted });
  return stream.getTracks()[0];
}

async function send(outlet: Outlet, device: MediaStreamTrack | undefined): Promise<void> {
  if (device !== outlet.device) {
    outlet.device?.stop();
    outlet.device = device;
  }
  await outlet.sender.replaceTrack(device ?? outlet.placeholder?.track ?? null);
}

/** Without our voice: views may play it. */
function showOwnPicture({ outlets: { video } }: CurrentCall): void {
  const track = video?.device ?? video?.placeholder?.track;
  changeCallMedia({ localStream: track ? new MediaStream([track]) : null });
}

const PICTURE = { width: 1920, height: 1080 };

function createBlackPicture(): Placeholder {
  const canvas = Object.assign(document.createElement('canvas'), PICTURE);
  // It is black without being painted, which would take a while.
  canvas.getContext('2d', { alpha: false });
  const [track] = canvas.captureStream().getVideoTracks();
  return toPlaceholder(track, () => {});
}

function createSilence(): Placeholder {
  const context = new AudioContext();
  const [track] = context.createMediaStreamDestination().stream.getAudioTracks();
  return toPlaceholder(track, () => context.close());
}

function toPlaceholder(track: MediaStreamTrack | undefined, close: () => unknown): Placeholder {
  if (!track) {
    throw new Error('The browser gives no track to begin with');
  }
  track.enabled = false;
  return {
    track,
    release() {
      track.stop();
      close();
    },
  };
}
