/** What the screens of a call show and hear of it: its streams and devices, handed to listeners at every change. */

export interface MediaDeviceItem {
  readonly deviceId: string;
  readonly label: string;
}

/** In place of a device's id: it is off. */
export const DEVICE_DISABLED_DEVICE_ID = 'off';

export interface CallMediaState {
  /** Our own picture. It never carries our voice. */
  readonly localStream: MediaStream | null;
  readonly remoteStream: MediaStream | null;
  readonly camerasList: readonly MediaDeviceItem[];
  readonly audioInputsList: readonly MediaDeviceItem[];
  readonly audioOutputsList: readonly MediaDeviceItem[];
  readonly isLocalVideoStreamMuted: boolean;
  readonly isRemoteVideoStreamMuted: boolean;
  readonly isAudioMuted: boolean;
  readonly currentSelectedAudioOutput: string;
}

export type CallMediaListener = (state: CallMediaState) => void;

export const NO_CALL_MEDIA: CallMediaState = {
  localStream: null,
  remoteStream: null,
  camerasList: [],
  audioInputsList: [],
  audioOutputsList: [],
  isLocalVideoStreamMuted: true,
  isRemoteVideoStreamMuted: true,
  isAudioMuted: true,
  currentSelectedAudioOutput: DEVICE_DISABLED_DEVICE_ID,
};

let current = NO_CALL_MEDIA;
const listeners = new Map<string, CallMediaListener>();

export const getCallMedia = (): CallMediaState => current;

export function changeCallMedia(changes: Partial<CallMediaState>): void {
  current = { ...current, ...changes };
  for (const listener of listeners.values()) {
    listener(current);
  }
}

/** Calls the listener at once and at every change; another one with the same id goes. */
export function addVideoEventsListener(id: string, listener: CallMediaListener): void {
  listeners.set(id, listener);
  changeCallMedia({});
}

export function removeVideoEventsListener(id: string): void {
  listeners.delete(id);
  changeCallMedia({});
}
