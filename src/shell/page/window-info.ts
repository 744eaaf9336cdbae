/** What the main process told this window in its address: which program it belongs to, and where it runs. */
const query = typeof location === 'undefined' ? undefined : new URLSearchParams(location.search);

export function setting(name: string): string | undefined {
  return query?.get(name) ?? undefined;
}

export const getEnvironment = () => setting('environment');
export const getAppInstance = () => setting('appInstance');
export const getVersion = () => setting('version');
export const getCommitHash = () => setting('commitHash');
export const getNodeVersion = () => setting('node_version');
export const getTitle = () => titleOf(setting('name'), getEnvironment(), getAppInstance());

/** The bare name in production; otherwise with what tells this copy from others. */
export function titleOf(
  name: string | undefined,
  environment: string | undefined,
  appInstance: string | undefined,
): string {
  return [name, environment !== 'production' && environment, appInstance]
    .filter(Boolean)
    .join(' - ');
}
