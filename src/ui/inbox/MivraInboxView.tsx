/** The main window once there is an account. It is mounted once, and stays until the window closes. */
import { useEffect, useState } from 'react';
import { Provider, useSelector } from 'react-redux';
import { PersistGate } from 'redux-persist/integration/react';
import { styled } from 'styled-components';
import { log } from '../../core/log';
import { doAppStartUp, startMaintenance } from '../../messaging/start-up';
import type { MivraStore } from '../../state/store';
import { getTheme } from '../../state/theme';
import { CallContainer } from '../calls/CallContainer';
import { loadEmojiPicker } from '../kit/emoji-panel/load-picker';
import { MivraToastContainer } from '../kit/MivraToastContainer';
import { TooltipHost } from '../kit/TooltipHost';
import { LeftPane } from '../left-pane/LeftPane';
import { AudioPlayerProvider } from '../media/AudioPlayer';
import { MivraTheme } from '../theme/MivraTheme';
import { createInboxStore } from './inbox-store';
import { MivraMainPanel } from './MivraMainPanel';
import { ModalContainer } from './ModalContainer';

export function MivraInboxView() {
  const [{ store, persistor }] = useState(createInboxStore);
  return (
    <Provider store={store}>
      <PersistGate persistor={persistor} loading={loadingScreen}>
        <Inbox store={store} />
      </PersistGate>
    </Provider>
  );
}

/** The document's own, which would be gone before there is anything else to see. */
const loadingScreen = (
  <div className="loading-screen">
    <img src="images/mivra/splash_logo.svg" width="150" height="150" alt="Mivra" />
  </div>
);

function Inbox({ store }: { readonly store: MivraStore }) {
  useEffect(() => {
    doAppStartUp();
    requestIdleCallback(() => loadEmojiPicker().catch(error => log.error('No emoji:', error)));
    return startMaintenance(store);
  }, [store]);

  return (
    <MivraTheme mode={useSelector(getTheme)}>
      <AudioPlayerProvider>
        <Columns>
          <LeftPane />
          <MivraMainPanel />
        </Columns>
      </AudioPlayerProvider>
      <ModalContainer />
      <CallContainer />
      <TooltipHost />
      <MivraToastContainer />
    </MivraTheme>
  );
}

const Columns = styled.div`
  background: var(--color-inbox-background);
  /* What stands in it may refer to its size, which holds at every zoom. */
  container-type: size;
  display: flex;
  height: 100%;
`;
