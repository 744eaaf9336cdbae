/**
 * Peer connections, and the one that waits while a call rings: it knows the offer already, so that whoever accepts is heard
 * sooner. Until then it opens no device and sends nothing: the caller must not learn where we are.
 */
import type { CachedCallMessage } from './call-messages';
import { callsSurroundings } from './surroundings';

const ICE_SERVERS_PER_CALL = 2;

interface RingingConnection {
  readonly offer: CachedCallMessage;
  readonly peerConnection: RTCPeerConnection;
  /** Fails when the offer is of no use. */
  readonly offerApplied: Promise<void>;
}

let ringing: RingingConnection | undefined;

export function createPeerConnection(): RTCPeerConnection {
  return new RTCPeerConnection({
    bundlePolicy: 'max-bundle',
    rtcpMuxPolicy: 'require',
    iceServers: pickIceServers(),
  });
}

function pickIceServers(): RTCIceServer[] {
  const left = [...callsSurroundings.get().iceServers];
  const picked: RTCIceServer[] = [];
  while (left.length > 0 && picked.length < ICE_SERVERS_PER_CALL) {
    picked.push(...left.splice(Math.floor(Math.random() * left.length), 1));
  }
  return picked;
}

export function prepareConnection(offer: CachedCallMessage): RingingConnection {
  dropRingingConnection();
  const peerConnection = createPeerConnection();
  ringing = { offer, peerConnection, offerApplied: applyOffer(peerConnection, offer) };
  // Whoever accepts hears of it.
  ringing.offerApplied.catch(() => {});
  return ringing;
}

/** From now on it belongs to the call. */
export function takeConnection(offer: CachedCallMessage): RingingConnection {
  const taken = ringing?.offer === offer ? ringing : prepareConnection(offer);
  ringing = undefined;
  return taken;
}

export function dropRingingConnection(): void {
  ringing?.peerConnection.close();
  ringing = undefined;
}

async function applyOffer(
  peerConnection: RTCPeerConnection,
  { sdps: [sdp] }: CachedCallMessage,
): Promise<void> {
  if (!sdp) {
    throw new Error('incoming call request cannot be accepted as the corresponding sdps is empty');
  }
  await peerConnection.setRemoteDescription({ type: 'offer', sdp });
}
