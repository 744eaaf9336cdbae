import type { ReactNode } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { DisplayIdAndAddress } from './DisplayIdAndAddress';
import { DisplaySeed } from './DisplaySeed';
import { RegistrationStages } from './RegistrationStages';
import { RegistrationUserDetails } from './RegistrationUserDetails';
import { ShowRecoveryPhase } from './ShowRecoveryPhase';

const account = {
  id: `c7${'5bf55c73b82ebe22'.repeat(4)}`,
  address: `zq${'8k2v0m4x7t1c9b5n3j6'.repeat(5)}`,
  recoveryPhrase:
    'kale wiggle afraid enter hasty skill nerve apple wash fountain angle haul puzzle lucky bread rhombus cistern rayon tile upward egret orbit sewing hidden apple',
};
const nothing = () => {};

const column = (step: ReactNode) => () => <div style={{ padding: 20, width: 440 }}>{step}</div>;

export default {
  'the first step': () => (
    <div style={{ height: 600, width: 900 }}>
      <RegistrationStages termsUrl="https://terms.test" />
    </div>
  ),
  name: column(
    <RegistrationUserDetails
      title="Display Name"
      buttonText="Continue"
      displayName="Jonas"
      onChange={nothing}
      onBack={nothing}
      onSubmit={nothing}
    />,
  ),
  'a new id': column(<DisplayIdAndAddress account={account} onNext={nothing} />),
  'no id yet': column(<DisplayIdAndAddress account={undefined} onNext={nothing} />),
  'a new phrase': column(
    <ShowRecoveryPhase phrase={account.recoveryPhrase} onContinue={nothing} />,
  ),
  'an old phrase': column(
    <DisplaySeed
      phrase={account.recoveryPhrase}
      onChange={nothing}
      onBack={nothing}
      onNext={nothing}
    />,
  ),
} satisfies Fixtures;
