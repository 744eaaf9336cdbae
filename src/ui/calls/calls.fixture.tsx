import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import { OUR_ID } from '../../../tests/support/stage';
import {
  answerCall,
  type CallStatus,
  callConnected,
  incomingCall,
  setFullScreenCall,
  startingCallWith,
} from '../../state/calls';
import { conversationAdded } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { FullScreenCall } from './CallInFullScreenContainer';
import { CallWindow } from './DraggableCallContainer';
import { CallPanel } from './InConversationCallContainer';
import { IncomingCallDialog } from './IncomingCallDialog';
import type { CallMedia } from './use-call-media';

const peer = `c7${'1'.repeat(64)}`;
const LONG_NAME = 'Wilhelmina von und zu Oberwittelsbach';

/** A camera that has seen somebody, and stands still. */
function film(shirt: string, width = 1280, height = 720): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (context) {
    const sky = context.createLinearGradient(0, 0, 0, height);
    sky.addColorStop(0, '#7fa8c9');
    sky.addColorStop(1, '#f2c9a1');
    const figure = (color: string, y: number, radius: number) => {
      context.fillStyle = color;
      context.beginPath();
      context.arc(width * 0.45, height * y, height * radius, 0, 2 * Math.PI);
      context.fill();
    };
    const paint = () => {
      context.fillStyle = sky;
      context.fillRect(0, 0, width, height);
      figure(shirt, 1.05, 0.35);
      figure('#d99a6c', 0.5, 0.2);
    };
    // It sends a picture when it is painted.
    setInterval(paint, 100);
    paint();
  }
  return canvas.captureStream();
}

const devices = ['Built-in', 'Headset', 'Conference Room Table, the left one of them'].map(
  label => ({ deviceId: label, label }),
);

/** Whose camera shows something has it on. */
const media = (localStream: MediaStream | null, remoteStream: MediaStream | null): CallMedia => ({
  localStream,
  remoteStream,
  localStreamVideoIsMuted: !localStream,
  remoteStreamVideoIsMuted: !remoteStream,
  isAudioMuted: false,
  isAudioOutputMuted: false,
  currentSelectedAudioOutput: '',
  currentConnectedCameras: devices,
  currentConnectedAudioInputs: devices,
  currentConnectedAudioOutputs: devices,
});

const nobody = () => media(null, null);
const us = () => media(film('#3d6fae'), null);
const them = () => media(null, film('#1f7a4d'));
const both = () => media(film('#3d6fae'), film('#1f7a4d'));

function start(store: MivraStore, status: CallStatus, profileName: string | undefined): void {
  for (const props of [
    { id: peer, profileName, avatarPath: '/images/mivra/loginPageSeed.png', isVynHolder: true },
    { id: OUR_ID, isMe: true, profileName: 'Jonas' },
  ]) {
    store.dispatch(conversationAdded({ id: props.id, data: makeConversation(props) }));
  }
  const payload = { pubkey: peer };
  store.dispatch(status === 'offering' ? startingCallWith(payload) : incomingCall(payload));
  if (status === 'connecting' || status === 'ongoing') {
    store.dispatch(answerCall(payload));
  }
  if (status === 'ongoing') {
    store.dispatch(callConnected(payload));
  }
}

const inConversation =
  (
    status: CallStatus,
    getMedia: () => CallMedia,
    width = 585,
    name: string | undefined = 'Maren',
  ) =>
  (store: MivraStore) => {
    start(store, status, name);
    return (
      <div style={{ height: 620, position: 'relative', width }}>
        <CallPanel peer={peer} {...getMedia()} />
      </div>
    );
  };

/** `isFull` gives it the whole window. */
const inWindow =
  (status: CallStatus, getMedia: () => CallMedia, isFull = false) =>
  (store: MivraStore) => {
    start(store, status, 'Maren');
    store.dispatch(setFullScreenCall(isFull));
    const View = isFull ? FullScreenCall : CallWindow;
    return (
      <div style={{ height: isFull ? 700 : 320 }}>
        <View peer={peer} {...getMedia()} />
      </div>
    );
  };

export default {
  'it rings there': inConversation('offering', nobody),
  'both cameras are off': inConversation('ongoing', nobody),
  'in a narrow window, without a name': inConversation('connecting', nobody, 370, ''),
  'in a narrow window, with a long name': inConversation('ongoing', nobody, 370, LONG_NAME),
  'our camera is on': inConversation('ongoing', us),
  'the other camera is on': inConversation('ongoing', them),
  'both cameras are on': inConversation('ongoing', both),
  'both, in a narrow window': inConversation('ongoing', both, 370),
  'a small window rings': inWindow('offering', nobody),
  'a small window with our camera': inWindow('ongoing', us),
  'a small window with both cameras': inWindow('ongoing', both),
  'the full screen': inWindow('ongoing', both, true),
  'the full screen, upright, without our camera': inWindow(
    'ongoing',
    () => media(null, film('#1f7a4d', 720, 1280)),
    true,
  ),
  'somebody calls': store => {
    start(store, 'incoming', 'Priya');
    return (
      <div style={{ height: 700 }}>
        <IncomingCallDialog />
      </div>
    );
  },
} satisfies Fixtures;
