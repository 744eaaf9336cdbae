/** Links a name of the name service to our account, once the service says that it leads to us. */
import { useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { log } from '../../core/log';
import { isLinkedMivraIDWithVynForDeamon, linkVyn } from '../../messaging/actions/vyn-verification';
import { type Closable, editProfileModal } from '../../state/modals';
import { ToastUtils } from '../../state/toasts';
import { getOurNumber } from '../../state/user';
import { MivraIcon } from '../icons';
import { VerifyPadgeIcon } from '../icons/pictures/VerifyPadgeIcon';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { Field } from '../kit/MivraInput';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';

/** Letters, digits and hyphens, which stand neither first nor last. */
const NAME = /^(?!-)[A-Za-z0-9-]+(?<!-)\.zqv$/;
const MAX_NAME_LENGTH = 33;

export function VynLinkDialog({ onClose }: Closable) {
  const dispatch = useDispatch();
  const [isLinked, setIsLinked] = useState(false);
  const [isBusy, setIsBusy] = useState(false);

  function goBack() {
    onClose();
    dispatch(editProfileModal({}));
  }
  useEnter(() => isLinked && goBack());

  return (
    <MivraWrapperModal
      showHeader={false}
      aria-label={i18n(isLinked ? 'vynLinkedSuccessfully' : 'linkVYN')}
      isloading={isBusy}
      onClose={goBack}
      okButton={{
        text: i18n(isLinked ? 'ok' : 'cancel'),
        color: isLinked ? MivraButtonColor.Primary : MivraButtonColor.Secondary,
        onClickOkHandler: goBack,
      }}
    >
      {isLinked ? (
        <Success>
          <VerifyPadgeIcon size={110} />
          <h3>{i18n('vynLinkedSuccessfully')}</h3>
        </Success>
      ) : (
        <LinkForm isBusy={isBusy} onBusy={setIsBusy} onLinked={() => setIsLinked(true)} />
      )}
    </MivraWrapperModal>
  );
}

interface FormProps {
  readonly isBusy: boolean;
  readonly onBusy: (isBusy: boolean) => void;
  readonly onLinked: () => void;
}

function LinkForm({ isBusy, onBusy, onLinked }: FormProps) {
  const ourId = useSelector(getOurNumber);
  const [name, setName] = useState('');
  const [answer, setAnswer] = useState<'ours' | 'wrong'>();
  const isVerified = answer === 'ours';
  const canVerify = NAME.test(name.toLowerCase()) && !isVerified;

  async function verify() {
    onBusy(true);
    setAnswer((await isLinkedMivraIDWithVynForDeamon(name)) ? 'ours' : 'wrong');
    onBusy(false);
  }

  async function link() {
    try {
      await linkVyn(name);
      onLinked();
    } catch (error) {
      log.error('A name could not be linked:', error);
      ToastUtils.pushToastError('linkVyn', (error as Error).message);
    }
  }

  useEnter(() => {
    if (isVerified) {
      link();
    } else if (canVerify && !isBusy) {
      verify();
    }
  });

  return (
    <Form>
      <h3>{i18n('linkVYN')}</h3>
      <small>{i18n('yourMivraID')}</small>
      <code>{ourId}</code>
      <small>{i18n('vynName')}</small>
      <NameField className={answer}>
        <input
          value={name}
          // biome-ignore lint/a11y/noAutofocus: a dialog says where typing begins
          autoFocus
          readOnly={isVerified}
          maxLength={MAX_NAME_LENGTH}
          spellCheck={false}
          placeholder={i18n('enterVynName')}
          aria-label={i18n('vynName')}
          aria-invalid={answer === 'wrong' || undefined}
          onChange={({ target }) => {
            setName(target.value);
            setAnswer(undefined);
          }}
        />
      </NameField>
      <Steps>
        {isVerified ? (
          <Verified>
            {i18n('verified')}
            <MivraIcon iconType="circleWithTick" iconSize={20} />
          </Verified>
        ) : (
          <MivraButton
            buttonType={MivraButtonType.Medium}
            buttonColor={MivraButtonColor.Primary}
            text={i18n('verify')}
            disabled={!canVerify}
            onClick={verify}
          />
        )}
        <MivraButton
          buttonType={MivraButtonType.Medium}
          buttonColor={MivraButtonColor.Primary}
          text={i18n('linkVYN')}
          disabled={!isVerified}
          onClick={link}
        />
      </Steps>
    </Form>
  );
}

const Form = styled.div`
  h3 {
    margin: 4px 0 12px;
  }
  small {
    color: var(--color-text-subtle);
    display: block;
    font-size: 13px;
    margin: 12px 0 6px;
  }
  code {
    font: 14px / 1.6 var(--font-mono), monospace;
    overflow-wrap: anywhere;
    user-select: text;
  }
`;

const NameField = styled(Field)`
  &.ours input {
    color: var(--green-word);
  }
  &.wrong input {
    color: var(--red-word);
  }
`;

const Steps = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 14px;
  margin-top: 14px;

  > * {
    flex: 1 1 200px;
  }
`;

const Verified = styled.span`
  align-items: center;
  color: var(--green-word);
  display: flex;
  font-weight: 500;
  gap: 8px;
  justify-content: center;
  min-height: 50px;
`;

const Success = styled.div`
  align-items: center;
  display: flex;
  flex-direction: column;
  gap: 12px;
  padding: 20px 40px 0;
  text-align: center;

  svg {
    animation: arrive 0.6s cubic-bezier(0.2, 1.6, 0.4, 1);
  }
  @keyframes arrive {
    from {
      opacity: 0;
      rotate: -40deg;
      scale: 0.4;
    }
  }
  @media (prefers-reduced-motion: reduce) {
    svg {
      animation: none;
    }
  }
`;
