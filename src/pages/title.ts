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
