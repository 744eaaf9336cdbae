/**
 * The main window's first script: every module of the second one finds the globals as it loads. So this one must not
 * reach the rooms above `data`, whose modules may use them.
 */
import { requestSync } from '../../shell/page/connection';
import { installBridge } from './bridge';

installBridge(requestSync('getNetwork'));

// With these the development build of React reports every drawing to the browser's profiler, and takes twice as long.
Object.assign(console, { createTask: undefined, timeStamp: undefined });
