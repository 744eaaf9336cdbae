/** Calls as the screens see them: what the user does with a call and its devices. There is one call at a time. */
import {
  addVideoEventsListener,
  DEVICE_DISABLED_DEVICE_ID,
  removeVideoEventsListener,
} from './call-media';

/** A call that nobody answers ends after so long, on both sides. */
const callTimeoutMs = 60_000;

async function notBuiltYet(): Promise<never> {
  throw new Error('not built yet');
}

export const CallManager = {
  callTimeoutMs,
  DEVICE_DISABLED_DEVICE_ID,

  /** These four take the other one's account id. */
  USER_callRecipient: (_recipient: string): Promise<void> => notBuiltYet(),
  USER_acceptIncomingCallRequest: (_caller: string): Promise<void> => notBuiltYet(),
  USER_rejectIncomingCallRequest: (_caller: string): Promise<void> => notBuiltYet(),
  USER_hangup: (_peer: string): Promise<void> => notBuiltYet(),

  /** These three take a device's id, or "off". */
  selectCameraByDeviceId: (_deviceId: string): Promise<void> => notBuiltYet(),
  selectAudioInputByDeviceId: (_deviceId: string): Promise<void> => notBuiltYet(),
  selectAudioOutputByDeviceId: (_deviceId: string): Promise<void> => notBuiltYet(),

  addVideoEventsListener,
  removeVideoEventsListener,

  /** Whole seconds since the connection came up; nothing while there is none. */
  getCurrentCallDuration: (): number | undefined => undefined,

  /** Rings for whoever called within the last minute, when calls were off. */
  onTurnedOnCallMediaPermissions: (): void => {},
};
