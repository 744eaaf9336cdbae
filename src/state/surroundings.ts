/** What the store and its hooks call above their room. */
import { createHook } from '../core/hook';

export interface StateSurroundings {
  /** Starts or stops the ring tone. */
  readonly setIsRinging: (isRinging: boolean) => void;
  /** Lower-case ids. */
  readonly blocked: {
    getBlockedNumbers(): string[];
    getBlockedGroups(): string[];
  };
  readonly media: {
    /** Gives nothing for a file that is not decrypted yet. */
    getAlreadyDecryptedMediaUrl(url: string): string | null;
    getDecryptedMediaUrl(url: string, contentType: string, isAvatar: boolean): Promise<string>;
    computePeaks(url: string, barCount: number, cacheKey: string): Promise<Waveform>;
  };
  readonly callMedia: {
    /** Calls the listener at once and at every change; another one with the same id goes. */
    addVideoEventsListener(id: string, listener: (state: CallMediaState) => void): void;
    removeVideoEventsListener(id: string): void;
  };
}

export interface Waveform {
  /** One level a bar; the loudest is 1. */
  readonly peaks: number[];
  /** Seconds. */
  readonly duration: number;
}

export interface MediaDeviceItem {
  readonly deviceId: string;
  readonly label: string;
}

/** In place of a device's id: it is off. */
export const DEVICE_DISABLED_DEVICE_ID = 'off';

export interface CallMediaState {
  readonly localStream: MediaStream | null;
  readonly remoteStream: MediaStream | null;
  readonly camerasList: MediaDeviceItem[];
  readonly audioInputsList: MediaDeviceItem[];
  readonly audioOutputsList: MediaDeviceItem[];
  readonly isLocalVideoStreamMuted: boolean;
  readonly isRemoteVideoStreamMuted: boolean;
  readonly isAudioMuted: boolean;
  readonly currentSelectedAudioOutput: string;
}

export const stateSurroundings = createHook<StateSurroundings>('what the store calls above');
