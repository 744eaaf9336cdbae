/** Our profile: what others see of us, which can be changed here, and the id by which they find us. */
import { useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getOwnWalletAddress } from '../../data/item-store';
import { commitProfileEdits, removeOurAvatar } from '../../messaging/actions/own-profile';
import { pickFileForAvatar } from '../../messaging/attachments/avatars';
import { askToConfirm } from '../../state/confirmation';
import { useConversationPropsById } from '../../state/hooks';
import type { Closable } from '../../state/modals';
import { getOurNumber } from '../../state/user';
import { MivraIconButton } from '../icons';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { QRView } from '../kit/QRView';
import { useEnter } from '../kit/use-enter';
import { CopyableId } from './CopyableId';
import { ProfileName } from './ProfileName';
import { ProfilePicture } from './ProfilePicture';
import { VynState } from './VynState';

export function EditProfileDialog({ onClose }: Closable) {
  const ourId = useSelector(getOurNumber);
  const savedName = useConversationPropsById(ourId)?.profileName ?? '';
  const [typedName, setTypedName] = useState('');
  const [newPicture, setNewPicture] = useState<string>();
  const [mode, setMode] = useState<'default' | 'edit' | 'qr'>('default');
  const [isBusy, setIsBusy] = useState(false);

  async function change(work: () => Promise<void>) {
    setIsBusy(true);
    await work();
    setMode('default');
    setIsBusy(false);
  }

  const save = (picture = newPicture) =>
    change(async () => {
      // Whoever turned away from the field has given up what is in it.
      const newName = (mode === 'edit' && typedName.trim()) || savedName;
      const isPictureSaved = await commitProfileEdits(savedName, newName, picture);
      setNewPicture(isPictureSaved ? picture : undefined);
    });
  useEnter(() => {
    if (mode === 'edit' && !isBusy) {
      save();
    }
  });

  async function pickPicture() {
    const picture = await pickFileForAvatar();
    if (picture) {
      setNewPicture(picture);
      await save(picture);
    }
  }

  function askToRemovePicture() {
    askToConfirm({
      title: 'Delete Profile Picture',
      message: 'Are you sure you want to delete the Profile Picture?',
      okText: i18n('delete'),
      okTheme: MivraButtonColor.Danger,
      onClickOk() {
        // Not waited for: the question closes, and this dialog is the busy one.
        change(async () => {
          await removeOurAvatar();
          setNewPicture(undefined);
        });
      },
    });
  }

  const showsQr = mode === 'qr';
  return (
    <Dialog
      showHeader={false}
      aria-label={savedName}
      isloading={isBusy}
      onClose={onClose}
      okButton={{
        text: showsQr ? 'Show ID' : 'Show QR',
        iconType: showsQr ? 'KeyboardBackspaceArrow' : 'qr_code',
        iconSize: 22,
        color: MivraButtonColor.Primary,
        onClickOkHandler: () => setMode(showsQr ? 'default' : 'qr'),
      }}
    >
      <Exit>
        <MivraIconButton
          iconType="exit"
          iconSize={25}
          aria-label={i18n('close')}
          onClick={onClose}
        />
      </Exit>
      <Profile>
        <ProfilePicture
          conversationId={ourId}
          newPicture={newPicture}
          onPick={pickPicture}
          onRemove={askToRemovePicture}
        />
        <ProfileName
          name={mode === 'edit' ? typedName : savedName}
          isEdited={mode === 'edit'}
          onEdit={() => {
            setTypedName(savedName);
            setMode('edit');
          }}
          onChange={setTypedName}
          onSave={() => save()}
        />
        <VynState ourId={ourId} onLeave={onClose} />
        {showsQr ? (
          <>
            <Code ref={bringIntoView}>
              <QRView mivraID={ourId} />
            </Code>
            <small>{i18n('scanQr')}</small>
          </>
        ) : (
          <>
            <small>{i18n('MivraID')}</small>
            <CopyableId id={ourId} />
            <small>{i18n('torviaAddress')}</small>
            <CopyableId id={getOwnWalletAddress()} />
          </>
        )}
      </Profile>
    </Dialog>
  );
}

/** In a low window it would begin below the edge, and nobody can scan half of it. */
const bringIntoView = (code: HTMLElement | null) => code?.scrollIntoView({ block: 'nearest' });

const Dialog = styled(MivraWrapperModal)`
  /* Takes all the window's height before it scrolls: the name needs more room while it is changed. */
  --body-height: none;
  width: 420px;

  /* There the profile scrolls, and its scroll bar begins below the cross. */
  @container (height < 700px) {
    padding-top: 44px;
  }
`;

const Exit = styled.span`
  color: var(--color-profile-close);
  position: absolute;
  inset-inline-end: 14px;
  top: 14px;
`;

const Profile = styled.div`
  align-items: center;
  display: flex;
  flex-direction: column;

  small {
    color: var(--color-text-subtle);
    font-size: 13px;
    margin-top: 10px;
  }
`;

const Code = styled.div`
  margin-top: 8px;
`;
