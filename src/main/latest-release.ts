/** The newest released version, as the main window last heard of it from the file server. */
let latestRelease: string | undefined;

export function setLatestRelease(release: string): void {
  latestRelease = release;
}

export function getLatestRelease(): string | undefined {
  return latestRelease;
}
