/** Brings a record into the form in which it is stored. */
import { log } from '../core/log';

/**
 * Changes the record in place and gives it back: true and false become 1 and 0, functions go. What it holds is copied:
 * the store of the screens freezes what it shares with a model.
 */
export function _cleanData<T extends object>(record: T): T {
  for (const [key, value] of Object.entries(record)) {
    if (typeof value === 'function') {
      Reflect.deleteProperty(record, key);
    } else {
      Reflect.set(record, key, cleanValue(key, value));
    }
  }
  return record;
}

function cleanValue(key: string, value: unknown): unknown {
  switch (typeof value) {
    case 'undefined':
    case 'string':
    case 'number':
      return value;
    case 'boolean':
      return value ? 1 : 0;
    case 'object':
      return value && cleanObject(key, value);
    default:
      log.info(`_cleanData: key ${key} had type ${typeof value}`);
      return value;
  }
}

function cleanObject(key: string, value: object): unknown {
  // The 64-bit integers of decoded messages.
  if ('toNumber' in value && typeof value.toNumber === 'function') {
    return value.toNumber();
  }
  if (Array.isArray(value)) {
    return value.map(element => cleanElement(key, element));
  }
  if (value instanceof File) {
    return { name: value.name, path: value.webkitRelativePath, size: value.size, type: value.type };
  }
  if (value instanceof ArrayBuffer) {
    log.error(
      'Trying to save an ArrayBuffer to the db is most likely an error. This specific field should be removed before the cleanData call',
    );
    return value;
  }
  return ArrayBuffer.isView(value) ? value : _cleanData({ ...value });
}

/** True and false stay as they are in a record's list, but not in a list within that. */
function cleanElement(key: string, element: unknown): unknown {
  if (typeof element !== 'object' || element === null) {
    return element;
  }
  return Array.isArray(element) ? _cleanData([...element]) : cleanObject(key, element);
}
