/** The console as it was before its lines went to the log. */
export const plainConsole = {
  log: console.log.bind(console),
  error: console.error.bind(console),
};
