/** Where pages come from, and by what they prove to be ours. */

export const ORIGIN = 'http://mivra.localhost';

/** The header that carries a window's secret with a synchronous request. */
export const SECRET_HEADER = 'x-window-secret';

/** The global in which a page finds its secret; it takes it away before any other script runs. */
export const SECRET_GLOBAL = 'windowSecret';
