/** Hands the streams and devices of the call to a view. */
import { useEffect, useState } from 'react';
import { useSelector } from 'react-redux';
import { CallManager } from '../../messaging/calls/call-manager';
import { getCallMedia } from '../../messaging/calls/call-media';
import { getCallIsInFullScreen, getHasOngoingCallWithPubkey } from '../../state/calls';
import { getSelectedConversationKey } from '../../state/conversations';

export type CallMedia = ReturnType<typeof useVideoCallEventsListener>;

/** The streams and devices of the call; with `onSame` only while its conversation is open. */
export function useVideoCallEventsListener(uniqueId: string, onSame: boolean) {
  const [media, setMedia] = useState(getCallMedia);
  const callPeer = useSelector(getHasOngoingCallWithPubkey);
  const isOpen = useSelector(getSelectedConversationKey) === callPeer;
  const isWanted = isOpen || !onSame;
  const isInFullScreen = useSelector(getCallIsInFullScreen);
  // biome-ignore lint/correctness/useExhaustiveDependencies: registering anew brings the streams to another view
  useEffect(() => {
    if (!isWanted) {
      return;
    }
    CallManager.addVideoEventsListener(uniqueId, setMedia);
    return () => CallManager.removeVideoEventsListener(uniqueId);
  }, [uniqueId, isWanted, callPeer, isInFullScreen]);
  return {
    localStream: media.localStream,
    remoteStream: media.remoteStream,
    localStreamVideoIsMuted: media.isLocalVideoStreamMuted,
    remoteStreamVideoIsMuted: media.isRemoteVideoStreamMuted,
    isAudioMuted: media.isAudioMuted,
    isAudioOutputMuted: media.currentSelectedAudioOutput === CallManager.DEVICE_DISABLED_DEVICE_ID,
    currentSelectedAudioOutput: media.currentSelectedAudioOutput,
    currentConnectedCameras: media.camerasList,
    currentConnectedAudioInputs: media.audioInputsList,
    currentConnectedAudioOutputs: media.audioOutputsList,
  };
}
