/** The system's dialogs for files that enter and leave the program. Each needs a click, a few seconds old at most. */

/** Chromium has them, but no standard yet. */
declare global {
  function showSaveFilePicker(options: {
    readonly suggestedName: string;
  }): Promise<FileSystemFileHandle>;
  function showOpenFilePicker(options: {
    readonly types: readonly FileTypes[];
    readonly excludeAcceptAllOption: boolean;
  }): Promise<FileSystemFileHandle[]>;
}

interface FileTypes {
  readonly description: string;
  /** Extensions by content type. */
  readonly accept: Readonly<Record<string, readonly string[]>>;
}

/** Gives false when the user changed their mind. */
export async function saveFile(content: Blob, proposedName: string): Promise<boolean> {
  const suggestedName = toFileName(proposedName);
  const file = await unlessCancelled(showSaveFilePicker({ suggestedName }));
  if (!file) {
    return false;
  }
  const writable = await file.createWritable();
  await writable.write(content);
  await writable.close();
  return true;
}

/** Gives nothing when the user changed their mind. */
export async function pickFile(types: FileTypes): Promise<File | undefined> {
  const files = await unlessCancelled(
    showOpenFilePicker({ types: [types], excludeAcceptAllOption: true }),
  );
  return files?.[0]?.getFile();
}

async function unlessCancelled<T>(answer: Promise<T>): Promise<T | undefined> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') {
      return undefined;
    }
    throw error;
  }
}

/** The name may come from anybody. It names a file, never a place. */
export function toFileName(proposedName: string): string {
  const name = proposedName.replace(/^.*[\\/]/s, '').replace(/\p{Cc}/gu, '');
  return /^\.{0,2}$/.test(name) ? 'file' : name;
}
