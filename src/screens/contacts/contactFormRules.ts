import { isPhoneNumber, isUsableContactAddress } from '../../foundation/addresses';
import { atDomain, userPart } from '../../foundation/addressParts';
import { readDialLink } from '../../foundation/dialLink';

/** What the forms for contacts make of what is typed. */

/** As it stands in the field while it is typed. */
export const typedAddress = (text: string): string => text.replace(/[\s()]/g, '').toLowerCase();

/** The same for a new contact, where a telephone number loses its dashes too. */
export function newAddress(text: string): string {
  const address = typedAddress(readDialLink(text)?.target || text);
  return isPhoneNumber(address) ? userPart(address).replace(/[-_]/g, '') + atDomain(address) : address;
}

/** A telephone number is shown without the user's own domain. */
export function shownAddress(address: string, defaultDomain: string): string {
  const isLocalNumber = address.startsWith('+') && defaultDomain !== '' && endsWith(address, `@${defaultDomain}`);
  return isLocalNumber ? address.slice(0, -defaultDomain.length - 1) : address;
}
const endsWith = (text: string, end: string): boolean => text.toLowerCase().endsWith(end.toLowerCase());

/** The rows that a form opens with: the primary address first, and a row to type in when there is none. */
export function firstRows(addresses: readonly string[], defaultDomain: string): string[] {
  const rows = new Map<string, string>();
  for (const address of addresses) {
    const shown = shownAddress(address, defaultDomain).trim();
    if (shown && !rows.has(shown.toLowerCase())) rows.set(shown.toLowerCase(), shown);
  }
  return rows.size > 0 ? [...rows.values()] : [''];
}

/** One key for all forms in which an address may stand in its row. */
export function addressKey(address: string): string {
  const plain = address.trim().toLowerCase();
  return plain.startsWith('+') ? userPart(plain) : plain;
}

export const isTelephoneRow = (row: string): boolean => row.trim().startsWith('+');

/** An empty row is only unfinished. */
export const isRowInvalid = (row: string, defaultDomain: string): boolean =>
  row.trim() !== '' && !isUsableContactAddress(row, defaultDomain);

export function moved(rows: readonly string[], from: number, to: number): string[] {
  return from === to || to < 0 || to >= rows.length ? [...rows] : rows.toSpliced(from, 1).toSpliced(to, 0, rows[from]!);
}

export const savedAddresses = (rows: readonly string[]): string[] => [
  ...new Set(rows.map(typedAddress).filter(Boolean)),
];
