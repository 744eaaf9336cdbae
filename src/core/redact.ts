/** Takes out of a text what must not reach a log file: addresses, ids, and folders whose paths name the user. */

const PLACEHOLDER = '[REDACTED]';

const WEB_ADDRESS = /https?:\/\/[-\w@:%.+~#=]{1,256}\.[a-zA-Z0-9()]{1,63}\b[-\w()@:%+.~#?&/=]*/g;
const IPV4_ADDRESS = /(?:25[0-5]|2[0-4]\d|[01]?\d?\d)(?:\.(?:25[0-5]|2[0-4]\d|[01]?\d?\d)){3}/g;
const ACCOUNT_ID = /\b(?:c7)?[0-9a-f]{64}\b/gi;
/** Also matches to the text's end where no bracket closes: trying anew at every "group(" could take minutes. */
const GROUP_ID = /group\(([^)]+)(\)?)/g;

let isOn = true;
let folders: RegExp | undefined;

/** The root of a disk, which is the home of some system users, says nothing, and stands in every path. */
const LONGEST_ROOT = 'C:\\'.length;

/** To be called once, before the first line is logged. Instances named "devprod..." log in the clear. */
export function configureRedaction(
  appRootPath: string,
  appInstance: string | undefined,
  userFolders: readonly string[] = [],
): void {
  if (!appRootPath) {
    throw new Error("'filePath' must be a string");
  }
  isOn = !appInstance?.startsWith('devprod');
  const paths = [appRootPath, ...userFolders.filter(folder => folder.length > LONGEST_ROOT)];
  // A folder within another one goes as a whole.
  const forms = paths.toSorted((one, other) => other.length - one.length).flatMap(getForms);
  folders = new RegExp(forms.map(escapeForRegExp).join('|'), 'g');
}

/** As it stands, with Windows separators, inside a JSON text, and inside a URL. */
const getForms = (folder: string): string[] => [
  folder,
  folder.replaceAll('/', '\\'),
  folder.replaceAll('\\', '\\\\'),
  encodeURI(folder),
];

export function redactAll(text: string): string {
  if (!isOn) {
    return text;
  }
  if (typeof text !== 'string') {
    throw new TypeError("'text' must be a string");
  }
  const redacted = text
    .replace(WEB_ADDRESS, PLACEHOLDER)
    .replace(IPV4_ADDRESS, PLACEHOLDER)
    .replace(ACCOUNT_ID, PLACEHOLDER)
    .replace(GROUP_ID, (match, id: string, end: string) =>
      end ? `group(${PLACEHOLDER}${lastThree(id)})` : match,
    );
  return folders ? redacted.replace(folders, PLACEHOLDER) : redacted;
}

/** What stands behind the path of a file's address may be a secret. */
export function redactAttachmentUrl(text: string): string {
  try {
    const url = new URL(text);
    url.search = '';
    return url.href;
  } catch {
    return PLACEHOLDER;
  }
}

function lastThree(id: string): string {
  return id.replace(/\r\n|\r|\n/g, '').slice(-3);
}

function escapeForRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
}
