/** As much of a browser as a call needs: connections that do what the test says, and devices that tell whether they are open. */
import { vi } from 'vitest';

class Track {
  readyState = 'live';
  enabled = true;
  muted = true;
  onended?: () => void;
  constructor(readonly kind: string) {}
  /** Tells nobody, as in a browser. */
  stop() {
    this.readyState = 'ended';
  }
  unplug() {
    this.stop();
    this.onended?.();
  }
}

class Stream {
  constructor(private tracks: Track[] = []) {}
  getTracks = () => this.tracks;
  getAudioTracks = () => this.tracks.filter(({ kind }) => kind === 'audio');
  getVideoTracks = () => this.tracks.filter(({ kind }) => kind === 'video');
  removeTrack(track: Track) {
    this.tracks = this.tracks.filter(other => other !== track);
  }
}

export class Connection {
  connectionState = 'new';
  signalingState = 'stable';
  iceGatheringState = 'complete';
  localDescription?: { readonly sdp: string };
  remoteDescription?: { readonly sdp: string };
  readonly candidates: (string | undefined)[] = [];
  onconnectionstatechange?: (() => void) | null;

  constructor() {
    browser.connections.push(this);
  }
  createDataChannel = () => ({ readyState: 'connecting', close() {} });
  getTransceivers = () => [];
  getReceivers = () => [];
  addTransceiver = () => ({ sender: { setStreams() {}, async replaceTrack() {} } });
  createAnswer = async () => ({ sdp: 'v=0\r\na=fmtp:111 minptime=10;useinbandfec=1\r\n' });
  async setLocalDescription() {
    this.localDescription = await this.createAnswer();
  }
  async setRemoteDescription(description: { readonly sdp: string }) {
    this.remoteDescription = description;
  }
  async addIceCandidate({ candidate }: RTCIceCandidateInit) {
    if (candidate === 'refused') {
      throw new Error('no candidate');
    }
    this.candidates.push(candidate);
  }
  close() {
    this.connectionState = 'closed';
  }
  changeTo(state: string) {
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }
}

export const browser = {
  connections: [] as Connection[],
  /** Every device that was ever opened. */
  devices: [] as Track[],
  /** The next device opens when it resolves. */
  opening: Promise.resolve(),

  get connection(): Connection {
    const connection = browser.connections.at(-1);
    if (!connection) {
      throw new Error('There was no call yet');
    }
    return connection;
  },
  countLiveDevices: () => browser.devices.filter(({ readyState }) => readyState === 'live').length,
};

export function installCallBrowser(): void {
  browser.connections.length = 0;
  browser.devices.length = 0;
  browser.opening = Promise.resolve();
  vi.stubGlobal('RTCPeerConnection', Connection);
  vi.stubGlobal('MediaStream', Stream);
  vi.stubGlobal(
    'AudioContext',
    class {
      createMediaStreamDestination = () => ({ stream: new Stream([new Track('audio')]) });
      close() {}
    },
  );
  vi.stubGlobal('document', {
    createElement: () => ({
      getContext() {},
      captureStream: () => new Stream([new Track('video')]),
    }),
  });
  vi.stubGlobal('navigator', {
    mediaDevices: {
      enumerateDevices: async () =>
        ['audioinput', 'audiooutput', 'videoinput'].map(kind => ({
          kind,
          deviceId: kind,
          label: kind,
        })),
      async getUserMedia({ audio }: MediaStreamConstraints) {
        await browser.opening;
        const track = new Track(audio ? 'audio' : 'video');
        browser.devices.push(track);
        return new Stream([track]);
      },
    },
  });
}
