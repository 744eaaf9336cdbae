/** The debug-log window's first script: the second one finds the globals as it loads. */
import { installBridge } from './bridge';

installBridge();
