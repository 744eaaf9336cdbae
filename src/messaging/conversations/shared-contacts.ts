/** The contacts in a message: two texts, each the JSON of a list. Anybody can send them, so they may hold anything. */
import { cleanVisibleName } from '../../core/received-text';
import { isolateDirection } from '../../core/text-direction';
import type { MessageAttributes } from '../../data/message-record';

type SharedContactRecord = NonNullable<MessageAttributes['sharedContact']>;

export interface SharedContacts {
  readonly addresses: string[];
  /** Each at the place of its address, which stands in for one that is missing. */
  readonly names: string[];
}

export const writeSharedContacts = ({ addresses, names }: SharedContacts): SharedContactRecord => ({
  address: JSON.stringify(addresses),
  name: JSON.stringify(names),
});

export function readSharedContacts({
  address,
  name,
}: Partial<SharedContactRecord>): SharedContacts {
  const addresses = readTexts(address);
  const names = readTexts(name);
  return {
    addresses,
    names: [...names, ...addresses.slice(names.length)].map(
      (each, place) => cleanVisibleName(each) || (addresses[place] ?? ''),
    ),
  };
}

/** As long as an id, which stands for a name that nobody knows. */
const ID_LENGTH = 66;

/** The first name, and how many others there are. */
export function describeSharedContacts(record: Partial<SharedContactRecord>): string {
  const [first = '', ...others] = readSharedContacts(record).names;
  const name = first.length === ID_LENGTH ? `${first.slice(0, 17)}...` : first;
  return others.length > 0
    ? `${isolateDirection(name)} and ${others.length} other${others.length > 1 ? 's' : ''}`
    : name;
}

/** Anything but a list of texts counts as an empty one. */
function readTexts(json: string | undefined): string[] {
  try {
    const list: unknown = JSON.parse(json ?? '');
    return Array.isArray(list) && list.every(entry => typeof entry === 'string') ? list : [];
  } catch {
    return [];
  }
}
