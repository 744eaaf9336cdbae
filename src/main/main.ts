/** The program of the main process. */
import { start } from './start';

await start();
