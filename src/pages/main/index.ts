/** The main window: its bridge script, then its start script. */
import { requestSync } from '../../shell/page/connection';
import { installBridge } from './bridge';
import { fillHooks } from './hooks';
import { start } from './start';

const network = requestSync('getNetwork');
installBridge(network);
fillHooks(network);
start();
