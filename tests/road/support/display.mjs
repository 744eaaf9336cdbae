/** Where there is no screen, the windows of each file with tests have one to themselves. */
import { afterAll } from 'vitest';
import { startDisplay } from '../../../scripts/setup.mjs';

const stopDisplay = await startDisplay();
afterAll(() => stopDisplay?.());
