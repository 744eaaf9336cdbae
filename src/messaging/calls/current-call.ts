/**
 * The call that this device takes part in, from the moment when the user places or accepts it until it is closed. There is
 * at most one. Whatever waits for something holds its call and looks afterwards whether it is still the current one.
 */
import { log } from '../../core/log';
import type { oneAfterAnother } from '../../core/promises';
import { endCall, getHasIncomingCallFrom, setFullScreenCall } from '../../state/calls';
import { changeCallMedia } from './call-media';
import { type CachedCallMessage, rejectCall, sendEndOfCall } from './call-messages';
import { dropRingingConnection } from './ringing-connection';

export type MediaKind = 'audio' | 'video';

/** One of our tracks to the other side. What it carries changes without a new negotiation. */
export interface Outlet {
  readonly sender: RTCRtpSender;
  /** Silence or a black picture, for as long as the device is off. It comes a moment after the call has begun. */
  placeholder?: Placeholder;
  device?: MediaStreamTrack;
}

export interface Placeholder {
  readonly track: MediaStreamTrack;
  release(): void;
}

export interface CurrentCall {
  readonly uuid: string;
  readonly peer: string;
  readonly weAreCaller: boolean;
  readonly peerConnection: RTCPeerConnection;
  readonly dataChannel: RTCDataChannel;
  /** What the other side sends at the moment. */
  readonly remoteStream: MediaStream;
  /** All of ours so far, in the order in which they were found. */
  readonly iceCandidates: RTCIceCandidate[];
  /** Empty when there was no microphone at the beginning. */
  readonly outlets: Partial<Record<MediaKind, Outlet>>;
  /** How often the user chose a device, or turned it off. */
  readonly choices: Record<MediaKind, number>;
  /** By the network's clock. */
  lastOutgoingOfferTimestamp: number;
  /** The other side called us before it heard of this call. */
  crossingOffer?: CachedCallMessage;
  /** Our other devices get a copy of each, and so do we. */
  readonly sentAnswers: string[];
  /** Two devices of ours took the call in the same moment. The other one may be the one that talks. */
  isAnsweredElsewhere: boolean;
  /** By the local clock. */
  connectedAt: number | undefined;
  /** Ends the call, unless it is connected before. */
  deadline: ReturnType<typeof setTimeout> | undefined;
  /** For what the other side sends: the connection takes one description after another. */
  readonly inTurn: ReturnType<typeof oneAfterAnother>;
}

let currentCall: CurrentCall | undefined;

export const getCurrentCall = (): CurrentCall | undefined => currentCall;
export const isCurrent = (call: CurrentCall): boolean => call === currentCall;

/** We call, and the other side has not taken it. */
export const isUnanswered = ({ weAreCaller, peerConnection }: CurrentCall): boolean =>
  weAreCaller && !peerConnection.remoteDescription;

/** We talked, and hear nothing any more. It may come back. */
export const isLost = ({ connectedAt, peerConnection }: CurrentCall): boolean =>
  connectedAt !== undefined && peerConnection.connectionState !== 'connected';

export function setCurrentCall(call: CurrentCall): void {
  currentCall = call;
}

/** Who calls us, or whom we call or talk to. */
export const getPeer = (): string | undefined => globalThis.inboxStore?.getState().call.ongoingWith;

/** Whether this call waits for the user's answer. */
export function isRingingFrom(caller: string): boolean {
  const state = globalThis.inboxStore?.getState();
  return state !== undefined && getHasIncomingCallFrom(state) === caller;
}

/** The one way in which every call ends on this device. Nothing of ours is live afterwards. */
export function closeVideoCall(): void {
  const call = currentCall;
  currentCall = undefined;
  if (call) {
    log.info('closing the call', call.uuid);
    release(call);
  }
  dropRingingConnection();
  globalThis.inboxStore?.dispatch(setFullScreenCall(false));
  globalThis.inboxStore?.dispatch(endCall());
  changeCallMedia({
    localStream: null,
    remoteStream: null,
    isLocalVideoStreamMuted: true,
    isRemoteVideoStreamMuted: true,
    isAudioMuted: true,
  });
}

function release(call: CurrentCall): void {
  const { peerConnection, dataChannel, outlets, remoteStream } = call;
  clearTimeout(call.deadline);
  Object.assign(peerConnection, {
    ontrack: null,
    onicecandidate: null,
    oniceconnectionstatechange: null,
    onconnectionstatechange: null,
    onsignalingstatechange: null,
  });
  Object.assign(dataChannel, { onopen: null, onmessage: null, onclose: null });
  for (const { device, placeholder } of Object.values(outlets)) {
    device?.stop();
    placeholder?.release();
  }
  for (const track of remoteStream.getTracks()) {
    track.stop();
    remoteStream.removeTrack(track);
  }
  dataChannel.close();
  peerConnection.close();
}

/** Ends the call on both sides. */
export function hangUp(call: CurrentCall): void {
  if (call.connectedAt !== undefined || !call.isAnsweredElsewhere) {
    sendEndOfCall(call.peer, call.uuid, !call.weAreCaller && call.sentAnswers.length === 0);
  }
  // Much faster, if it is there already.
  sendViaDataChannel(call, { hangup: true });
  endHere(call);
}

/** The other side has ended the call, or there is no way to it any more. */
export function endHere({ uuid }: CurrentCall): void {
  rejectCall(uuid);
  closeVideoCall();
}

export function sendViaDataChannel(
  { dataChannel }: CurrentCall,
  message: { readonly video: boolean } | { readonly hangup: true },
): void {
  if (dataChannel.readyState === 'open') {
    dataChannel.send(JSON.stringify(message));
  }
}
