/** Where there is no screen, the windows of each file with tests have one to themselves. */
import { afterAll } from 'vitest';
import { startDisplay } from '../../../scripts/setup.mjs';

const display = await startDisplay();
if (display) {
  process.env.DISPLAY = display.name;
  afterAll(display.stop);
}
