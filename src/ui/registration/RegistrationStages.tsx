/** The steps to an account, and what they hand on to each other. */
import { useState } from 'react';
import { styled } from 'styled-components';
import {
  closeRegistrationErrors,
  generateAccount,
  type NewAccount,
  pushDisplayNameEmpty,
  pushRegistrationError,
  signInWithRecovery,
  signUp,
} from '../../messaging/account/registration';
import { BusyCover } from './BusyCover';
import { DisplayIdAndAddress } from './DisplayIdAndAddress';
import { DisplaySeed } from './DisplaySeed';
import { RegistrationUserDetails } from './RegistrationUserDetails';
import { ShowRecoveryPhase } from './ShowRecoveryPhase';
import { Welcome } from './Welcome';

const LeftImage = {
  registration: 'images/mivra/loginpage.png',
  address: 'images/mivra/loginPageAddress.png',
  recoveryseed: 'images/mivra/loginPageSeed.png',
} as const;

/** First the ways to a new account, then those to an old one. */
type Step = 'welcome' | 'name' | 'id' | 'newPhrase' | 'phrase' | 'nameOfRestored';

const IMAGES: Readonly<Record<Step, keyof typeof LeftImage>> = {
  welcome: 'registration',
  name: 'registration',
  id: 'address',
  newPhrase: 'recoveryseed',
  phrase: 'recoveryseed',
  nameOfRestored: 'recoveryseed',
};

export function RegistrationStages({ termsUrl }: { readonly termsUrl: string }) {
  const [step, setStep] = useState<Step>('welcome');
  const [displayName, setDisplayName] = useState('');
  const [phrase, setPhrase] = useState('');
  const [account, setAccount] = useState<NewAccount>();
  const [isBusy, setIsBusy] = useState(false);

  function goTo(next: Step) {
    closeRegistrationErrors();
    setStep(next);
  }

  function goBack() {
    setDisplayName('');
    goTo('welcome');
  }

  async function showNewAccount() {
    if (!displayName) {
      pushDisplayNameEmpty();
      return;
    }
    goTo('id');
    try {
      setAccount(await generateAccount());
    } catch (error) {
      goTo('name');
      pushRegistrationError(error);
    }
  }

  /** The cover stays until the inbox takes the place of this screen. */
  async function register(attempt: () => Promise<boolean>) {
    if (!isBusy) {
      setIsBusy(true);
      setIsBusy(await attempt());
    }
  }

  const steps = {
    welcome: () => (
      <Welcome
        termsUrl={termsUrl}
        onCreate={() => goTo('name')}
        onRestore={() => {
          setPhrase('');
          goTo('phrase');
        }}
      />
    ),
    name: () => (
      <RegistrationUserDetails
        key="name"
        title={i18n('displayName')}
        buttonText={i18n('continue')}
        displayName={displayName}
        onChange={setDisplayName}
        onBack={goBack}
        onSubmit={showNewAccount}
      />
    ),
    id: () => <DisplayIdAndAddress account={account} onNext={() => goTo('newPhrase')} />,
    newPhrase: () => (
      <ShowRecoveryPhase
        phrase={account?.recoveryPhrase ?? ''}
        onContinue={() =>
          register(() =>
            signUp({ displayName, generatedRecoveryPhrase: account?.recoveryPhrase ?? '' }),
          )
        }
      />
    ),
    phrase: () => (
      <DisplaySeed
        phrase={phrase}
        onChange={setPhrase}
        onBack={goBack}
        onNext={() => goTo('nameOfRestored')}
      />
    ),
    nameOfRestored: () => (
      <RegistrationUserDetails
        key="nameOfRestored"
        title={i18n('restoreFromSeed')}
        buttonText={i18n('restore')}
        displayName={displayName}
        onChange={setDisplayName}
        onBack={goBack}
        onSubmit={() =>
          register(() => signInWithRecovery({ displayName, userRecoveryPhrase: phrase }))
        }
      />
    ),
  };

  return (
    <Screen>
      <Pictures>
        {Object.entries(LeftImage).map(([name, source]) => (
          <img key={name} src={source} alt="" className={name === IMAGES[step] ? 'current' : ''} />
        ))}
      </Pictures>
      <Panel>
        <Column inert={isBusy}>{steps[step]()}</Column>
        {isBusy && <BusyCover />}
      </Panel>
    </Screen>
  );
}

const Screen = styled.main`
  background: var(--color-body-bg);
  display: flex;
  height: 100%;
`;

/** All of them, so that none comes late. */
const Pictures = styled.div`
  aspect-ratio: 5 / 7;
  flex: 0 1 auto;
  height: calc(100% - 24px);
  margin-block: 12px;
  margin-inline: 12px 0;
  max-width: 52%;
  position: relative;

  img {
    border-radius: 24px;
    height: 100%;
    inset: 0;
    object-fit: cover;
    opacity: 0;
    position: absolute;
    transition: opacity var(--default-duration);
    width: 100%;
  }
  .current {
    opacity: 1;
  }
`;

const Panel = styled.div`
  align-items: center;
  display: flex;
  flex: 1;
  justify-content: center;
  min-width: 0;
  overflow: auto;
  padding: 20px 44px;
  position: relative;
`;

const Column = styled.div`
  margin: auto;
  max-width: 400px;
  width: 100%;
`;
