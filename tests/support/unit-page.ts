/** What tests of page code find around them, as soon as they load it: a main process with a database. */
import { vi } from 'vitest';

vi.mock('../../src/shell/page/connection', () => import('./page-connection'));
