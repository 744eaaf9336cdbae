/** The debug-log window: its bridge script, then its start script. */
import { installBridge } from './bridge';
import { start } from './start';

installBridge();
start();
