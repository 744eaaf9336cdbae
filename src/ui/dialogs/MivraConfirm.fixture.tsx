import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { escapeHtml } from '../../core/escape-html';
import { MivraButtonColor } from '../kit/MivraButton';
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
