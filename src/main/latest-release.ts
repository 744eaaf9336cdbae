/** The newest released version, as the main window last heard of it from the file server. */
let latestRelease: string | undefined;

export function setLastestRelease(release: string): void {
  latestRelease = release;
}

export function getLastestRelease(): string | undefined {
  return latestRelease;
}
