/** How long it takes until whoever accepts a call hears the other side, and what of that a bare connection takes. */
import { sleepFor } from '../../../src/core/promises';
import { CallManager } from '../../../src/messaging/calls/call-manager';
import { getSwarmPollingInstance } from '../../../src/network/polling';
import { getStatus } from './calls';

interface Measured {
  readonly ms: number;
}

/** The caller's side is another page of this browser; `bench/calls.ts` has its part. */
const otherPage = new BroadcastChannel('bare call');

/** Nobody takes a call faster than that after the first ring. */
const REACTION_MS = 2500;

export async function waitForCall(): Promise<void> {
  while (getStatus() !== 'incoming') {
    await getSwarmPollingInstance().pollForAllKeys();
    await sleepFor(20);
  }
  await sleepFor(REACTION_MS);
}

export async function waitForEnd(): Promise<void> {
  while (getStatus() !== 'none') {
    await sleepFor(20);
  }
}

export async function acceptAndListen(callerId: string): Promise<Measured> {
  const listener = 'measure';
  const ear = new Ear();
  const start = performance.now();
  CallManager.addVideoEventsListener(listener, ({ remoteStream }) => ear.follow(remoteStream));
  void CallManager.USER_acceptIncomingCallRequest(callerId);
  await ear.hears();
  const ms = performance.now() - start;
  CallManager.removeVideoEventsListener(listener);
  await CallManager.USER_hangup(callerId);
  return { ms };
}

export async function acceptBareAndListen(): Promise<Measured> {
  const offer = await ask('offer');
  const ear = new Ear();
  const start = performance.now();
  const connection = new RTCPeerConnection();
  connection.ontrack = ({ track }) => ear.follow(new MediaStream([track]));
  connection.onicecandidate = ({ candidate }) => otherPage.postMessage(candidate?.toJSON());
  await connection.setRemoteDescription(offer);
  // Like the caller's, our microphone opens once there is a connection.
  const [transceiver] = connection.getTransceivers();
  connection.onconnectionstatechange = async () => {
    if (connection.connectionState === 'connected') {
      const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
      await transceiver?.sender.replaceTrack(stream.getAudioTracks()[0] ?? null);
    }
  };
  if (transceiver) {
    transceiver.direction = 'sendrecv';
  }
  await connection.setLocalDescription();
  otherPage.postMessage(connection.localDescription?.toJSON());
  await ear.hears();
  const ms = performance.now() - start;
  transceiver?.sender.track?.stop();
  connection.close();
  otherPage.postMessage('end');
  return { ms };
}

function ask(question: string): Promise<RTCSessionDescriptionInit> {
  otherPage.postMessage(question);
  return new Promise(resolve => {
    otherPage.onmessage = ({ data }) => resolve(data);
  });
}

/** Listens to one stream after another until there is a sound. */
class Ear {
  readonly #context = new AudioContext();
  readonly #analyser = new AnalyserNode(this.#context, { fftSize: 256 });
  readonly #player = Object.assign(new Audio(), { muted: true });
  #track: MediaStreamTrack | undefined;

  follow(stream: MediaStream | null): void {
    const [track] = stream?.getAudioTracks() ?? [];
    if (stream && track && track !== this.#track) {
      this.#track = track;
      // Nothing is decoded unless it is played.
      this.#player.srcObject = stream;
      this.#player.play().catch(() => {});
      this.#context.createMediaStreamSource(new MediaStream([track])).connect(this.#analyser);
    }
  }

  async hears(): Promise<void> {
    const samples = new Float32Array(256);
    while (!samples.some(sample => Math.abs(sample) > 0.05)) {
      await sleepFor(2);
      this.#analyser.getFloatTimeDomainData(samples);
    }
    this.#player.srcObject = null;
    await this.#context.close();
  }
}
