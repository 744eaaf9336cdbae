/** The connection of a call: its offers, answers and candidates, and what happens when it comes up or is lost. */
import { log } from '../../core/log';
import { allowOnlyOneAtATime, oneAfterAnother, sleepFor } from '../../core/promises';
import { debounce } from '../../core/rate-limits';
import { OstrelService } from '../../core/schema';
import { callConnected, callReconnecting } from '../../state/calls';
import { ToastUtils } from '../../state/toasts';
import { openMicrophone, sendVideoStatusViaDataChannel } from './call-devices';
import { changeCallMedia } from './call-media';
import {
  CALL_POLLING_MS,
  fetchMessagesWhile,
  findLastMessageTypeFromSender,
  sendCallMessage,
  sendCallMessageAndSync,
} from './call-messages';
import {
  type CurrentCall,
  closeVideoCall,
  endHere,
  hangUp,
  isCurrent,
  isUnanswered,
  setCurrentCall,
} from './current-call';
import { callsSurroundings } from './surroundings';

const { ANSWER, ICE_CANDIDATES, OFFER } = OstrelService.CallMessage.Type;

/** A call that nobody answers ends after so long, on both sides. */
export const callTimeoutMs = 60_000;
/** A connection that is lost has so long to come back. Tests have less time. */
export const reconnecting = { patienceMs: 30_000 };

/** Both sides open it without announcing it. */
const DATA_CHANNEL = 'corvain-datachannel';
const DATA_CHANNEL_ID = 548;

/** Between the caller's polls, which take longer than that themselves: whoever answers waits to be heard. */
const ANSWER_POLLING_MS = 20;
const ICE_BATCH_PAUSE_MS = 2000;
const ICE_RESTART_DELAY_MS = 2000;
/** An offer that has no answer by then is given up. */
const ANSWER_PATIENCE_MS = 8000;
/** Mostly the servers have answered by then, and the other side can begin at once. */
const GATHERING_MS = 200;

/** From now on it is the current call. */
export function startCall({
  peer,
  uuid,
  weAreCaller,
  peerConnection,
}: Pick<CurrentCall, 'peer' | 'uuid' | 'weAreCaller' | 'peerConnection'>): CurrentCall {
  const call: CurrentCall = {
    uuid,
    peer,
    weAreCaller,
    peerConnection,
    dataChannel: peerConnection.createDataChannel(DATA_CHANNEL, {
      ordered: true,
      negotiated: true,
      id: DATA_CHANNEL_ID,
    }),
    remoteStream: new MediaStream(),
    iceCandidates: [],
    outlets: {},
    choices: { audio: 0, video: 0 },
    lastOutgoingOfferTimestamp: Number.NEGATIVE_INFINITY,
    sentAnswers: [],
    isAnsweredElsewhere: false,
    connectedAt: undefined,
    deadline: undefined,
    inTurn: oneAfterAnother(),
  };
  setCurrentCall(call);
  changeCallMedia({ remoteStream: call.remoteStream });
  listen(call);
  expectConnection(call, callTimeoutMs);
  fetchMessagesUntilConnected(call, weAreCaller ? ANSWER_POLLING_MS : CALL_POLLING_MS);
  return call;
}

/** While there is no connection, the other side's messages are all that can bring it. */
function fetchMessagesUntilConnected(call: CurrentCall, pauseMs: number): void {
  const isWaiting = () => isCurrent(call) && call.peerConnection.connectionState !== 'connected';
  void fetchMessagesWhile(isWaiting, pauseMs);
}

function listen(call: CurrentCall): void {
  const { peerConnection, dataChannel } = call;
  dataChannel.onopen = () => sendVideoStatusViaDataChannel(call);
  dataChannel.onmessage = ({ data }) => onDataChannelReceivedMessage(call, data);
  // Its window closed, for whatever reason.
  dataChannel.onclose = () => endHere(call);
  peerConnection.onsignalingstatechange = () => {
    if (peerConnection.signalingState === 'closed') {
      closeVideoCall();
    }
  };
  peerConnection.ontrack = ({ track }) => followRemoteTrack(call, track);
  // They are there already when the offer was applied while it rang.
  for (const { track } of peerConnection.getReceivers()) {
    followRemoteTrack(call, track);
  }
  peerConnection.onconnectionstatechange = () => handleConnectionStateChanged(call);
  peerConnection.onicecandidate = ({ candidate }) => {
    if (candidate) {
      call.iceCandidates.push(candidate);
      sendIceCandidatesSoon(call);
    }
  };
  peerConnection.oniceconnectionstatechange = () => {
    log.info('oniceconnectionstatechange:', peerConnection.iceConnectionState);
    if (peerConnection.iceConnectionState === 'disconnected' && call.weAreCaller) {
      allowOnlyOneAtATime(`restartIce ${call.uuid}`, () => restartIce(call)).catch(error =>
        log.warn('Could not restart ICE:', error),
      );
    }
  };
}

/** The stream holds what really arrives. */
function followRemoteTrack({ remoteStream }: CurrentCall, track: MediaStreamTrack): void {
  const follow = () => {
    if (track.muted) {
      remoteStream.removeTrack(track);
    } else {
      remoteStream.addTrack(track);
    }
    changeCallMedia({});
  };
  track.onmute = follow;
  track.onunmute = follow;
  follow();
}

/** Unless the connection is there by then, the call ends on both sides. */
export function expectConnection(call: CurrentCall, patienceMs: number): void {
  clearTimeout(call.deadline);
  call.deadline = setTimeout(() => {
    log.info('calling timeout reached. hanging up the call we started:', call.uuid);
    if (!isUnanswered(call) && !call.isAnsweredElsewhere) {
      ToastUtils.pushCallFailed();
    }
    hangUp(call);
  }, patienceMs);
}

function handleConnectionStateChanged(call: CurrentCall): void {
  const { peerConnection, peer } = call;
  const state = peerConnection.connectionState;
  log.info('The connection of the call is', state);
  if (state === 'connected') {
    clearTimeout(call.deadline);
    call.deadline = undefined;
    if (call.connectedAt === undefined) {
      openMicrophone(call);
    }
    call.connectedAt = Date.now();
    globalThis.inboxStore?.dispatch(callConnected({ pubkey: peer }));
    return;
  }
  const isLost = state === 'disconnected' || state === 'failed';
  if (isLost && call.deadline === undefined) {
    expectConnection(call, reconnecting.patienceMs);
    fetchMessagesUntilConnected(call, CALL_POLLING_MS);
  }
  if (state === 'failed') {
    globalThis.inboxStore?.dispatch(callReconnecting({ pubkey: peer }));
  }
}

/** The caller's part alone, or both would do it at once. An offer that got lost like everything else is made anew. */
async function restartIce(call: CurrentCall): Promise<void> {
  const { peerConnection } = call;
  const isLost = () => isCurrent(call) && peerConnection.connectionState !== 'connected';
  await sleepFor(ICE_RESTART_DELAY_MS);
  while (isLost()) {
    peerConnection.restartIce();
    try {
      await createOfferAndSendIt(call);
      await sleepFor(ANSWER_PATIENCE_MS);
    } catch (error) {
      log.warn('Error createOfferAndSendIt ', error);
      await sleepFor(ICE_RESTART_DELAY_MS);
    }
  }
}

/** Fails unless it is on its way. */
export async function createOfferAndSendIt(call: CurrentCall): Promise<void> {
  const sdp = await describeOurSide(call, GATHERING_MS);
  if (!sdp) {
    throw new Error('Could not create an offer');
  }
  const { uuid, peer } = call;
  const sentAt = await sendCallMessage(peer, { type: OFFER, uuid, sdps: [rewriteOffer(sdp)] });
  if (sentAt === false) {
    throw new Error('No node took the offer');
  }
  call.lastOutgoingOfferTimestamp = sentAt;
}

export async function buildAnswerAndSendIt(call: CurrentCall): Promise<void> {
  const { peerConnection, uuid, peer } = call;
  const answer = await peerConnection.createAnswer();
  if (!isCurrent(call)) {
    return;
  }
  // The caller learns our own addresses by our first packets, but not those that a server lends us.
  const hasServers = callsSurroundings.get().iceServers.length > 0;
  const described = describeOurSide(call, hasServers ? GATHERING_MS : 0, answer);
  // The browser takes a while over it, and the answer needs as long to arrive.
  const sdp = hasServers ? await described : answer.sdp;
  if (!sdp) {
    log.warn('failed to create answer');
    return;
  }
  call.sentAnswers.push(sdp);
  await Promise.all([
    sendCallMessageAndSync(peer, { type: ANSWER, uuid, sdps: [sdp] }),
    described.then(() => {
      // What a connection is asked as it closes never ends.
      void addReceivedIceCandidates(call);
    }),
  ]);
}

/** With the addresses that are found in time. Nothing when the call ended meanwhile. */
async function describeOurSide(
  call: CurrentCall,
  patienceMs: number,
  description?: RTCSessionDescriptionInit,
): Promise<string | undefined> {
  const { peerConnection } = call;
  await peerConnection.setLocalDescription(description);
  const end = performance.now() + patienceMs;
  while (peerConnection.iceGatheringState !== 'complete' && performance.now() < end) {
    await sleepFor(GATHERING_MS / 20);
  }
  return isCurrent(call) ? peerConnection.localDescription?.sdp : undefined;
}

const OPUS_PARAMETERS = 'a=fmtp:111';
const AUDIO_LEVELS = /.urn:ietf:params:rtp-hdrext:ssrc-audio-level/;

/** Packets whose size or header follows the voice would tell listeners on the way what is said. */
export function rewriteOffer(sdp: string): string {
  const lines = sdp.split(/\r?\n/);
  const opus = lines.findIndex(line => line.startsWith(OPUS_PARAMETERS));
  if (opus < 0) {
    throw new Error('The offer has no sound');
  }
  const [first] = lines[opus]?.split(';') ?? [];
  lines[opus] = `${first};cbr=1`;
  const levels = lines.findIndex(line => AUDIO_LEVELS.test(line));
  return lines.filter((_, index) => index !== levels).join('\n');
}

/** Always all that were found so far, so that the other side needs the last batch only. */
const sendIceCandidatesSoon = debounce((call: CurrentCall) => {
  if (!isCurrent(call)) {
    return;
  }
  const found = call.iceCandidates.flatMap(({ candidate, sdpMLineIndex, sdpMid }) =>
    candidate && sdpMLineIndex !== null && sdpMid !== null
      ? [{ candidate, sdpMLineIndex, sdpMid }]
      : [],
  );
  if (found.length === 0) {
    return;
  }
  sendCallMessage(call.peer, {
    type: ICE_CANDIDATES,
    uuid: call.uuid,
    sdps: found.map(({ candidate }) => candidate),
    sdpMLineIndexes: found.map(({ sdpMLineIndex }) => sdpMLineIndex),
    sdpMids: found.map(({ sdpMid }) => sdpMid),
  }).catch(error => log.warn('The candidates were not sent:', error));
}, ICE_BATCH_PAUSE_MS);

/** The last batch that came about this call. It may come before the description that it belongs to, and waits for it. */
export async function addReceivedIceCandidates(call: CurrentCall): Promise<void> {
  const { peerConnection, peer, uuid } = call;
  const batch = findLastMessageTypeFromSender(peer, ICE_CANDIDATES, uuid);
  if (!batch || !peerConnection.remoteDescription) {
    return;
  }
  for (const [index, candidate] of batch.sdps.entries()) {
    try {
      await peerConnection.addIceCandidate({
        candidate,
        sdpMLineIndex: batch.sdpMLineIndexes[index],
        sdpMid: batch.sdpMids[index],
      });
    } catch (error) {
      log.warn('Error handling ICE candidates message', error);
    }
  }
}

function onDataChannelReceivedMessage(call: CurrentCall, text: unknown): void {
  let message: { readonly hangup?: unknown; readonly video?: unknown };
  try {
    message = Object(JSON.parse(String(text)));
  } catch {
    log.warn('onDataChannelReceivedMessage: not JSON');
    return;
  }
  if ('hangup' in message) {
    endHere(call);
  } else if ('video' in message) {
    changeCallMedia({ isRemoteVideoStreamMuted: !message.video });
  }
}
