import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { escapeHtml } from '../../core/escape-html';
import { MivraIcon } from '../icons';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { MivraConfirm } from './MivraConfirm';

const room = { height: 360 };

export default {
  'with an icon': () => (
    <div style={room}>
      <MivraConfirm
        onClose={() => {}}
        title="Warning"
        message="This is your recovery phrase. if you send it to someone they will have full access to your account."
        okText="Send"
        okTheme={MivraButtonColor.Danger}
        iconShow
        mivraIcon="warningCircle"
      />
    </div>
  ),
  'with a picture, an exit icon and a second message': () => (
    <div style={room}>
      <MivraConfirm
        onClose={() => {}}
        title="Decline Request?"
        message="Are you sure you want to decline this message request?"
        messageSub="You can change this setting in the Mivra settings menu"
        okText="Decline"
        okTheme={MivraButtonColor.Red}
        showExitIcon
        iconShow
        picture="declineRequest"
      />
    </div>
  ),
  'with a picture of its own, and nothing to agree to yet': () => (
    <div style={room}>
      <MivraConfirm
        onClose={() => {}}
        title="Restore the files?"
        message="They are still on their way."
        okTheme={MivraButtonColor.Primary}
        btndisable
        closeTheme={MivraButtonColor.Danger}
        iconShow
        customIcon={<MivraIcon iconType="loading" iconSize={30} rotateDuration={2} />}
      />
    </div>
  ),
  'with buttons in the header': () => (
    <div style={room}>
      <MivraWrapperModal
        title="Shared files"
        headerIconButtons={[
          { iconType: 'search', 'aria-label': 'Search', onClick() {} },
          { iconType: 'chevron', iconRotation: 270, 'aria-label': 'Next', onClick() {} },
        ]}
        showExitIcon
      >
        Nothing was shared yet.
      </MivraWrapperModal>
    </div>
  ),
  'without a title, with markup in a name': () => (
    <div style={room}>
      <MivraConfirm
        onClose={() => {}}
        message={`Are you sure you want to leave, ${escapeHtml('<img src="http://127.0.0.1:1">')}?`}
        hideCancel
      />
    </div>
  ),
  'with long texts': () => (
    <div style={room}>
      <MivraConfirm
        onClose={() => {}}
        title={'Einwilligungserklärung zur Gruppenmitgliedschaft '.repeat(3)}
        message={'Ein recht langer Text, der mehrere Zeilen braucht. '.repeat(20)}
        okText="Für alle Beteiligten unwiderruflich löschen"
        cancelText="Doch lieber nicht löschen"
        iconShow
        mivraIcon="delete"
      />
    </div>
  ),
} satisfies Fixtures;
