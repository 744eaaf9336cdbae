/** What others write may run from right to left. It must not turn round what stands around it. */

/** They would turn round the rest of every sentence that the name stands in. */
const DIRECTION_OVERRIDES = /[\u202A-\u202E\u2066-\u2069]/g;

/** For each name that comes from others. */
export const removeDirectionOverrides = (name: string): string =>
  name.replace(DIRECTION_OVERRIDES, '');
