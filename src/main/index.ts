/** The main process begins here. Even a failure to read the settings, which all else needs, must end in a window. */
import { captureConsole } from './captured-console';
import { setupGlobalErrorHandler } from './fatal-error';

captureConsole();
setupGlobalErrorHandler();
const { isUnderWay } = await import('./launching');
await isUnderWay;
await import('./start');
