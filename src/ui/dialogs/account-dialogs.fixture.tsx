import type { ReactNode } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { makeConversation } from '../../../tests/support/props';
import { OUR_ID } from '../../../tests/support/stage';
import { conversationAdded } from '../../state/conversations';
import { updateIsOnline, updateOnionPaths } from '../../state/network-status';
import type { MivraStore } from '../../state/store';
import { AboutVynDialog } from './AboutVynDialog';
import { DeleteAccountModal } from './DeleteAccountModal';
import { EditProfileDialog } from './EditProfileDialog';
import { MivraPasswordDialog } from './MivraPasswordDialog';
import { MivraUpdateInstruntion } from './MivraUpdateInstruntion';
import { OnionPathModal } from './OnionPathModal';
import { VynLinkDialog } from './VynLinkDialog';

const open = (dialog: ReactNode) => <div style={{ height: 640 }}>{dialog}</div>;
const close = () => {};

function openProfile(store: MivraStore, isVynHolder: boolean) {
  const data = makeConversation({ id: OUR_ID, profileName: 'Jonas', isVynHolder });
  store.dispatch(conversationAdded({ id: OUR_ID, data }));
  return open(<EditProfileDialog onClose={close} />);
}

export default {
  profile: store => openProfile(store, false),
  'profile with a linked name': store => openProfile(store, true),
  'link a name': () => open(<VynLinkDialog onClose={close} />),
  'about names': () => open(<AboutVynDialog onClose={close} />),
  'the way of our messages': store => {
    store.dispatch(updateIsOnline(true));
    store.dispatch(
      updateOnionPaths([[{ ip: '8.8.8.8' }, { ip: '62.2.17.60' }, { ip: '10.0.0.1' }]]),
    );
    return open(<OnionPathModal onClose={close} />);
  },
  'delete the account': () => open(<DeleteAccountModal onClose={close} />),
  'restore after an update': () => open(<MivraUpdateInstruntion />),
  'set a password': () =>
    open(<MivraPasswordDialog passwordAction="set" onOk={close} onClose={close} />),
  'change the password': () =>
    open(<MivraPasswordDialog passwordAction="change" onOk={close} onClose={close} />),
  'remove the password': () =>
    open(<MivraPasswordDialog passwordAction="remove" onOk={close} onClose={close} />),
} satisfies Fixtures;
