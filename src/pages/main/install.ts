/**
 * The main window's first script: installs the globals and fills the hooks of the lower rooms, so that every module of
 * the second one finds them as it loads. Hence it must not reach the rooms above `network`.
 */
import { requestSync } from '../../shell/page/connection';
import { installBridge } from './bridge';
import { fillHooks } from './hooks';

const network = requestSync('getNetwork');
installBridge(network);
fillHooks(network);
