import { type Fixtures, row } from '../../../tests/fixtures/fixtures';
import { CopyIconButton } from './CopyIconButton';
import { DropDownAndToggleButton } from './DropDownAndToggleButton';
import { MivraRadioGroup } from './MivraRadio';
import { MivraToggle } from './MivraToggle';
import { MivraSpinner, Spinner } from './Spinner';

const nothing = () => {};

export default {
  'switches, choices and call buttons': () => (
    <div style={row}>
      <MivraToggle active={false} onClick={nothing} aria-label="Off" />
      <MivraToggle active onClick={nothing} aria-label="On" />
      <MivraRadioGroup
        items={[
          { value: 'a', label: 'Name and content' },
          { value: 'b', label: 'Name only' },
        ]}
        group="choices"
        initialItem="a"
        onClick={nothing}
      />
      <DropDownAndToggleButton
        iconType="callMicrophone"
        isMuted={false}
        onMainButtonClick={nothing}
        aria-label="Microphone"
      />
      <DropDownAndToggleButton
        iconType="callCameraDisabled"
        isMuted
        onMainButtonClick={nothing}
        aria-label="Camera"
      />
      <CopyIconButton content="" iconSize={22} onClick={nothing} />
    </div>
  ),
  loading: () => (
    <div style={row}>
      <Spinner size="small" />
      <Spinner />
      <MivraSpinner loading />
    </div>
  ),
} satisfies Fixtures;
