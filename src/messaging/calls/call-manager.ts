/** Calls as the screens see them: what the user does with a call and its devices. There is one call at a time. */
import type { UnknownAction } from '@reduxjs/toolkit';
import { log } from '../../core/log';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { settings } from '../../data/settings';
import { answerCall, type CallStatus, endCall, startingCallWith } from '../../state/calls';
import { ToastUtils } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import { approveConvoAndSendResponse } from '../conversations/message-requests';
import { openConversationWithMessages } from '../conversations/open-conversation';
import { MessageSender } from '../sending/message-sender';
import { PnServer } from '../sending/push-server';
import { MessageUtils } from '../sending/raw-message';
import {
  openMediaDevicesAndAddTracks,
  selectAudioInputByDeviceId,
  selectAudioOutputByDeviceId,
  selectCameraByDeviceId,
  sendPlaceholders,
} from './call-devices';
import {
  addVideoEventsListener,
  DEVICE_DISABLED_DEVICE_ID,
  removeVideoEventsListener,
} from './call-media';
import {
  type CachedCallMessage,
  createCallMessage,
  findLastMessageTypeFromSender,
  rejectCall,
  sendCallMessageAndSync,
} from './call-messages';
import {
  addAnsweredCallMessage,
  addMissedCallMessage,
  addStartedCallMessage,
} from './call-notices';
import { type CurrentCall, getCurrentCall, hangUp, isCurrent, isRingingFrom } from './current-call';
import {
  addReceivedIceCandidates,
  buildAnswerAndSendIt,
  callTimeoutMs,
  createOfferAndSendIt,
  expectConnection,
  startCall,
} from './peer-connection';
import { onTurnedOnCallMediaPermissions } from './received-call-messages';

const { END_CALL, OFFER, PRE_OFFER } = OstrelService.CallMessage.Type;

/** A busy machine declines so much later than it should. */
const DECLINE_DELAY_MS = 5000;

export const CallManager = {
  callTimeoutMs,
  DEVICE_DISABLED_DEVICE_ID,

  // These four take the other one's account id.
  USER_callRecipient,
  USER_acceptIncomingCallRequest,
  USER_rejectIncomingCallRequest,
  USER_hangup,

  // These three take a device's id, or "off".
  selectCameraByDeviceId,
  selectAudioInputByDeviceId,
  selectAudioOutputByDeviceId,

  addVideoEventsListener,
  removeVideoEventsListener,
  getCurrentCallDuration,
  onTurnedOnCallMediaPermissions,
};

async function USER_callRecipient(recipient: string): Promise<void> {
  if (!settings.callMediaPermissions.get()) {
    ToastUtils.pushVideoCallPermissionNeeded();
    return;
  }
  if (getCurrentCall() || !show(startingCallWith({ pubkey: recipient }), recipient, 'offering')) {
    log.warn('There is another call already');
    return;
  }
  const startedAt = Date.now();
  const call = startCall({ peer: recipient, uuid: crypto.randomUUID(), weAreCaller: true });
  await logFailure(addStartedCallMessage(recipient, startedAt));
  void logFailure(approveConvoAndSendResponse(recipient, true));
  await runOrHangUp(call, [
    () => sendPreOffer(call),
    () => openMediaDevicesAndAddTracks(call),
    () => createOfferAndSendIt(call),
    () => sendPlaceholders(call),
  ]);
  if (isCurrent(call) && call.connectedAt === undefined) {
    expectConnection(call, callTimeoutMs);
  }
}

/** Wakes the recipient's devices. The push server gets the very envelope that lies on the swarm. */
async function sendPreOffer({ uuid, peer }: CurrentCall): Promise<void> {
  const destination = PubKey.cast(peer);
  const preOffer = createCallMessage({ type: PRE_OFFER, uuid });
  const { wrappedEnvelope } = await MessageSender.send(
    await MessageUtils.toRawMessage(destination, preOffer),
  );
  void PnServer.notifyPnServer(wrappedEnvelope, peer);
}

async function USER_acceptIncomingCallRequest(caller: string): Promise<void> {
  const offer = findLastMessageTypeFromSender(caller, OFFER);
  if (getCurrentCall() || !offer) {
    log.warn('There is no call to accept, or we are in another one');
    return;
  }
  if (!show(answerCall({ pubkey: caller }), caller, 'connecting')) {
    return;
  }
  const call = startCall({ peer: caller, uuid: offer.uuid, weAreCaller: false });
  const isAnswered = await runOrHangUp(call, [
    () => applyOffer(call, offer),
    () => openMediaDevicesAndAddTracks(call),
    () => buildAnswerAndSendIt(call),
  ]);
  if (!isAnswered) {
    return;
  }
  // All this would only have kept the caller waiting. What a connection is asked as it closes never ends.
  void logFailure(addReceivedIceCandidates(call));
  void logFailure(sendPlaceholders(call));
  await logFailure(openConversationWithMessages({ conversationKey: caller }));
  await logFailure(addAnsweredCallMessage(caller));
  await logFailure(getConversationController().getOrThrow(caller).setDidApproveMe(true));
  await logFailure(approveConvoAndSendResponse(caller, true));
}

async function applyOffer(
  { peerConnection }: CurrentCall,
  { sdps: [sdp] }: CachedCallMessage,
): Promise<void> {
  if (!sdp) {
    throw new Error('incoming call request cannot be accepted as the corresponding sdps is empty');
  }
  await peerConnection.setRemoteDescription({ type: 'offer', sdp });
}

async function USER_rejectIncomingCallRequest(caller: string): Promise<void> {
  if (!isRingingFrom(caller)) {
    log.info('There is nothing to decline: the call is over, or was just accepted');
    return;
  }
  globalThis.inboxStore?.dispatch(endCall());
  const offer = findLastMessageTypeFromSender(caller, OFFER);
  if (offer) {
    const { uuid } = offer;
    rejectCall(uuid);
    // After a sleep another device of ours may long have taken the call, and this would end it.
    if (Date.now() - offer.receivedAt < callTimeoutMs + DECLINE_DELAY_MS) {
      // The notice does not wait for the network.
      void logFailure(sendCallMessageAndSync(caller, { type: END_CALL, uuid }));
    }
  }
  await addMissedCallMessage(caller, Date.now());
}

async function USER_hangup(peer: string): Promise<void> {
  const call = getCurrentCall();
  if (call?.peer === peer) {
    hangUp(call);
  } else {
    log.warn('should not be able to hangup without a currentCallUUID');
  }
}

/** Whole seconds since the connection came up; nothing before. */
function getCurrentCallDuration(): number | undefined {
  const connectedAt = getCurrentCall()?.connectedAt;
  return connectedAt === undefined ? undefined : Math.floor((Date.now() - connectedAt) / 1000);
}

/** Answers whether the screens show the call now: they refuse it while they show another one. */
function show(action: UnknownAction, peer: string, status: CallStatus): boolean {
  globalThis.inboxStore?.dispatch(action);
  const { ongoingWith, ongoingCallStatus } = globalThis.inboxStore?.getState().call ?? {};
  return ongoingWith === peer && ongoingCallStatus === status;
}

/**
 * Stops as soon as the call has ended meanwhile, and answers whether it still stands. One that cannot be set up ends on
 * both sides.
 */
async function runOrHangUp(
  call: CurrentCall,
  steps: readonly (() => Promise<unknown>)[],
): Promise<boolean> {
  try {
    for (const step of steps) {
      await step();
      if (!isCurrent(call)) {
        return false;
      }
    }
    return true;
  } catch (error) {
    log.error('The call could not be set up:', error);
    if (isCurrent(call)) {
      hangUp(call);
    }
    return false;
  }
}

async function logFailure(work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    log.error('The call goes on without one of its steps:', error);
  }
}
