/** What the control bar offers to do with the call and its devices. */
import { useId } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { CallManager } from '../../messaging/calls/call-manager';
import type { MediaDeviceItem } from '../../messaging/calls/call-media';
import { getHasOngoingCallWithPubkey, setFullScreenCall } from '../../state/calls';
import { ToastUtils } from '../../state/toasts';
import type { MivraIconType } from '../icons';
import { ContextMenu, showContextMenu } from '../kit/ContextMenu';
import { DropDownAndToggleButton } from '../kit/DropDownAndToggleButton';
import { RoundCallButton } from './RoundCallButton';

const MAX_LABEL_LENGTH = 40;

interface DeviceButtonProps {
  readonly devices: readonly MediaDeviceItem[];
  readonly isMuted: boolean;
  readonly hideArrowIcon?: boolean;
  readonly isCallModalExpandView?: boolean;
}

interface DeviceKind {
  readonly name: 'camera' | 'microphone' | 'speaker';
  readonly icon: MivraIconType;
  readonly mutedIcon: MivraIconType;
  readonly select: (deviceId: string) => unknown;
  readonly tellThereIsNone: () => void;
}

const CAMERA: DeviceKind = {
  name: 'camera',
  icon: 'callCamera',
  mutedIcon: 'callCameraDisabled',
  select: CallManager.selectCameraByDeviceId,
  tellThereIsNone: ToastUtils.pushNoCameraFound,
};

const MICROPHONE: DeviceKind = {
  name: 'microphone',
  icon: 'callMicrophone',
  mutedIcon: 'callMicrophoneDisabled',
  select: CallManager.selectAudioInputByDeviceId,
  tellThereIsNone: ToastUtils.pushNoAudioInputFound,
};

const SPEAKER: DeviceKind = {
  name: 'speaker',
  icon: 'callSpeaker',
  mutedIcon: 'callSpeakerDisabled',
  select: CallManager.selectAudioOutputByDeviceId,
  tellThereIsNone: ToastUtils.pushNoAudioOutputFound,
};

export const VideoInputButton = (props: DeviceButtonProps) => (
  <DeviceButton {...props} kind={CAMERA} />
);
export const AudioInputButton = (props: DeviceButtonProps) => (
  <DeviceButton {...props} kind={MICROPHONE} />
);
export const AudioOutputButton = (props: DeviceButtonProps) => (
  <DeviceButton {...props} kind={SPEAKER} />
);

/** Switches between the first device and none. The arrow leads to all of them. */
function DeviceButton({
  kind: { name, icon, mutedIcon, select, tellThereIsNone },
  devices,
  isMuted,
  hideArrowIcon = false,
  isCallModalExpandView,
}: DeviceButtonProps & { readonly kind: DeviceKind }) {
  const menuId = useId();
  const [first] = devices;
  return (
    <>
      <DropDownAndToggleButton
        aria-label={i18n(name)}
        iconType={isMuted ? mutedIcon : icon}
        isMuted={isMuted}
        isCallModalExpandView={isCallModalExpandView}
        hidePopoverArrow={hideArrowIcon}
        onMainButtonClick={() =>
          first
            ? select(isMuted ? first.deviceId : CallManager.DEVICE_DISABLED_DEVICE_ID)
            : tellThereIsNone()
        }
        onArrowClick={event => (first ? showContextMenu(menuId, event) : tellThereIsNone())}
      />
      {!hideArrowIcon && (
        <ContextMenu
          id={menuId}
          entries={devices.map(({ deviceId, label }) => ({
            label: label.slice(0, MAX_LABEL_LENGTH),
            onClick: () => select(deviceId),
          }))}
        />
      )}
    </>
  );
}

interface FullScreenProps {
  readonly isFullScreen: boolean;
  readonly isCallModalExpandView?: boolean;
}

export function ShowInFullScreenButton({ isFullScreen, isCallModalExpandView }: FullScreenProps) {
  const dispatch = useDispatch();
  return (
    <DropDownAndToggleButton
      aria-label={i18n('fullScreen')}
      iconType={isFullScreen ? 'fullScreenCollapse' : 'fullscreen'}
      isMuted={!isFullScreen}
      isCallModalExpandView={isCallModalExpandView}
      hidePopoverArrow
      onMainButtonClick={() => dispatch(setFullScreenCall(!isFullScreen))}
    />
  );
}

export function HangUpButton() {
  const peer = useSelector(getHasOngoingCallWithPubkey);
  return (
    <RoundCallButton
      iconType="hangup"
      aria-label={i18n('hangUp')}
      onClick={() => peer && CallManager.USER_hangup(peer)}
    />
  );
}
