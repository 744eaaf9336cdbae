/** Files that leave the program: the user says where each goes. */

/** Chromium has it, but no standard yet. */
declare global {
  function showSaveFilePicker(options: {
    readonly suggestedName: string;
  }): Promise<FileSystemFileHandle>;
}

/** Needs a click that is a few seconds old at most. Gives false when the user changed their mind. */
export async function saveFile(content: Blob, proposedName: string): Promise<boolean> {
  let file: FileSystemFileHandle;
  try {
    file = await showSaveFilePicker({ suggestedName: toFileName(proposedName) });
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') {
      return false;
    }
    throw error;
  }
  const writable = await file.createWritable();
  await writable.write(content);
  await writable.close();
  return true;
}

/** The name may come from anybody. It names a file, never a place. */
export function toFileName(proposedName: string): string {
  const name = proposedName.replace(/^.*[\\/]/s, '').replace(/\p{Cc}/gu, '');
  return /^\.{0,2}$/.test(name) ? 'file' : name;
}
