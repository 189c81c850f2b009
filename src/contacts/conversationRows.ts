import type { Value } from '../platform/database';

export interface Condition {
  text: string;
  values: Value[];
}

interface Comparison {
  ignoringCase?: boolean;
}

const AMONG = 'in (select value from json_each(?))';

/**
 * Chooses the rows of `messages` exchanged with any of these addresses. The account stands on one side of nearly every
 * row, so its own address chooses only what it wrote to itself.
 */
export function exchangedWith(
  account: string,
  addresses: readonly string[],
  { ignoringCase = false }: Comparison = {},
): Condition {
  const [from, to] = ignoringCase ? ['lower(from_uri)', 'lower(to_uri)'] : ['from_uri', 'to_uri'];
  const peers = addresses.filter((address) => !isSameAddress(address, account));
  const ownNotes = peers.length < addresses.length ? ' or (from_uri = account and to_uri = account)' : '';
  const list = JSON.stringify(ignoringCase ? peers.map((address) => address.toLowerCase()) : peers);
  return { text: `account = ? and (${from} ${AMONG} or ${to} ${AMONG}${ownNotes})`, values: [account, list, list] };
}

export function isSameAddress(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase();
}
