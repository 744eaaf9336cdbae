/** How a call begins, on either side: one step after the other, for as long as it stands. */
import { log } from '../../core/log';
import { PubKey } from '../../core/pubkey';
import { OstrelService } from '../../core/schema';
import { settings } from '../../data/settings';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { answerCall, startingCallWith } from '../../state/calls';
import { ToastUtils } from '../../state/toasts';
import { getConversationController } from '../conversations/controller';
import { approveConvoAndSendResponse } from '../conversations/message-requests';
import { callsToHear } from '../conversations/notifications';
import { showConversation } from '../conversations/open-conversation';
import { MessageSender } from '../sending/message-sender';
import { PnServer } from '../sending/push-server';
import { MessageUtils } from '../sending/raw-message';
import { openMediaDevicesAndAddTracks, sendPlaceholders } from './call-devices';
import {
  type CachedCallMessage,
  createCallMessage,
  findLastMessageTypeFromSender,
  rejectCall,
  sendEndOfCall,
} from './call-messages';
import {
  addAnsweredCallMessage,
  addMissedCallMessage,
  addStartedCallMessage,
} from './call-notices';
import {
  type CurrentCall,
  closeVideoCall,
  endHere,
  getCurrentCall,
  getPeer,
  hangUp,
  isCurrent,
  isRingingFrom,
} from './current-call';
import {
  buildAnswerAndSendIt,
  callTimeoutMs,
  createOfferAndSendIt,
  expectConnection,
  startCall,
} from './peer-connection';
import { createPeerConnection, takeConnection } from './ringing-connection';

const { OFFER, PRE_OFFER } = OstrelService.CallMessage.Type;

/** A busy machine declines so much later than it should. */
const DECLINE_DELAY_MS = 5000;

export async function placeCall(recipient: string): Promise<void> {
  if (!settings.callMediaPermissions.get()) {
    ToastUtils.pushVideoCallPermissionNeeded();
    return;
  }
  if (getPeer()) {
    log.warn('There is another call already');
    return;
  }
  let peerConnection: RTCPeerConnection;
  try {
    peerConnection = createPeerConnection();
  } catch (error) {
    // Some browsers have none. Nothing rings yet, so there is nothing to hang up.
    log.error('The call could not be set up:', error);
    ToastUtils.pushCallFailed();
    return;
  }
  globalThis.inboxStore?.dispatch(startingCallWith({ pubkey: recipient }));
  const startedAt = getNowWithNetworkOffset();
  const uuid = crypto.randomUUID();
  const call = startCall({ peer: recipient, uuid, weAreCaller: true, peerConnection });
  await logFailure(addStartedCallMessage(recipient, startedAt));
  void logFailure(approveConvoAndSendResponse(recipient, true));
  await runOrHangUp(call, [
    // First, so that the user can turn them on and off while it rings.
    () => prepareMedia(call, openMediaDevicesAndAddTracks),
    // Without a microphone there is nothing to offer. The user has just been told.
    async () => call.outlets.audio ?? endHere(call),
    () => sendPreOffer(call),
    () => createOfferAndSendIt(call),
    () => prepareMedia(call, sendPlaceholders),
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
    MessageUtils.toRawMessage(destination, preOffer),
  );
  void PnServer.notifyPnServer(wrappedEnvelope, peer);
}

export async function acceptCall(caller: string): Promise<void> {
  const offer = findLastMessageTypeFromSender(caller, OFFER);
  if (getCurrentCall() || !offer || !isRingingFrom(caller)) {
    log.warn('There is no call to accept, or we are in another one');
    return;
  }
  await answer(offer);
}

export async function answer(offer: CachedCallMessage): Promise<void> {
  const { sender: caller, uuid } = offer;
  callsToHear.renew(caller);
  const { peerConnection, offerApplied } = takeConnection(offer);
  const call = startCall({ peer: caller, uuid, weAreCaller: false, peerConnection });
  const isAnswered = await runOrHangUp(call, [
    () => offerApplied,
    () => prepareMedia(call, openMediaDevicesAndAddTracks),
    () => {
      const answering = buildAnswerAndSendIt(call);
      // The screens change while the browser works on the answer.
      globalThis.inboxStore?.dispatch(answerCall({ pubkey: caller }));
      return answering;
    },
  ]);
  if (!isAnswered) {
    return;
  }
  // All this would only have kept the caller waiting.
  void logFailure(sendPlaceholders(call));
  await logFailure(showConversation(caller));
  await logFailure(addAnsweredCallMessage(caller));
  await logFailure(getConversationController().getOrThrow(caller).setDidApproveMe(true));
  await logFailure(approveConvoAndSendResponse(caller, true));
}

export async function declineCall(caller: string): Promise<void> {
  if (!isRingingFrom(caller)) {
    log.info('There is nothing to decline: the call is over, or was just accepted');
    return;
  }
  closeVideoCall();
  const offer = findLastMessageTypeFromSender(caller, OFFER);
  if (offer) {
    const { uuid } = offer;
    rejectCall(uuid);
    // After a sleep another device of ours may long have taken the call, and this would end it.
    if (Date.now() - offer.receivedAt < callTimeoutMs + DECLINE_DELAY_MS) {
      sendEndOfCall(caller, uuid, true);
    }
  }
  await addMissedCallMessage(caller, getNowWithNetworkOffset());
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
    giveUp(call, error, ToastUtils.pushCallFailed);
    return false;
  }
}

async function prepareMedia(
  call: CurrentCall,
  prepare: (call: CurrentCall) => Promise<void>,
): Promise<void> {
  try {
    await prepare(call);
  } catch (error) {
    giveUp(call, error, ToastUtils.pushVideoCallPermissionNeeded);
  }
}

function giveUp(call: CurrentCall, error: unknown, tellUser: () => void): void {
  log.error('The call could not be set up:', error);
  if (isCurrent(call)) {
    hangUp(call);
    tellUser();
  }
}

export async function logFailure(work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    log.error('The call goes on without one of its steps:', error);
  }
}
