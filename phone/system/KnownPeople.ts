import {
  type Caller,
  domainEntry,
  isAutoAnswered,
  type KnownPerson,
  type Refusal,
  refusalOf,
  silencedBy,
  storedForms,
} from '../../src/calls/callerRules';
import type { Database, Databases, Row, Value } from '../../src/platform/database';
import type { Os } from '../../src/platform/device';

/** What the phone makes of somebody who calls or writes. */
export interface Verdict {
  /** The main address of the contact, or the one that was used. */
  contact: string;
  name: string;
  refusal: Refusal | null;
  isBlocked: boolean;
  silencedBy: ReturnType<typeof silencedBy>;
  isMuted: boolean;
  isAutoAnswered: boolean;
}

type Settings = Parameters<typeof refusalOf>[1];

const ACTIVE_ACCOUNT =
  'select account, settings from accounts where active = 1 order by last_active_timestamp desc limit 1';

const COLUMNS = 'uri, name, tags, local_properties';

/** By the main address, which is indexed, or by one of those that the contact has beside it. */
const findPeople = (forms: readonly string[]): string => `
  select ${COLUMNS} from contacts
    where account = ?1 and uri collate nocase in (${places(forms, 2)}) and ifnull(deleted, 0) = 0
  union
  select ${COLUMNS} from contacts
    where account = ?1 and uris <> uri and ifnull(deleted, 0) = 0 and (${forms
      .map((_, index) => `instr(',' || replace(lower(uris), ' ', '') || ',', ',' || ?${index + 2} || ',') > 0`)
      .join(' or ')})`;

const places = (values: readonly string[], first: number): string =>
  values.map((_, index) => `?${index + first}`).join(', ');

/** Looks into the app's own data, so that a call is judged by what the user has chosen there, also while it is closed. */
export class KnownPeople {
  private readonly database: Promise<Database>;

  constructor(
    databases: Databases,
    private readonly os: Os,
    private readonly defaultDomain: string,
  ) {
    this.database = databases.open('nuvra.db');
  }

  /** Null when the account that is meant isn't the one in use. */
  async judge(account: string, address: string, givenName: string, isPhoneSilent: boolean): Promise<Verdict | null> {
    const { caller, isInUse, settings } = await this.look(account, address);
    if (!isInUse) return null;
    const { contacts } = caller;
    return {
      contact: caller.contacts[0]?.uri ?? address,
      name: nameOf(address, givenName, caller.contacts),
      refusal: refusalOf(caller, settings),
      isBlocked: refusalOf(caller, {}) !== null,
      silencedBy: silencedBy(contacts, settings, isPhoneSilent),
      isMuted: silencedBy(contacts, {}) !== null,
      isAutoAnswered: isAutoAnswered(contacts, settings, this.os),
    };
  }

  /** Everybody's name for the address, or the address. */
  async nameOf(address: string): Promise<string> {
    const { caller } = await this.look(null, address);
    return nameOf(address, '', caller.contacts);
  }

  private async look(
    account: string | null,
    address: string,
  ): Promise<{ caller: Caller & { contacts: readonly Person[] }; isInUse: boolean; settings: Settings }> {
    const nobody = { address, contacts: [], blockedUris: [] };
    try {
      const database = await this.database;
      const { rows } = await database.executeSql(ACTIVE_ACCOUNT);
      if (rows.length === 0) return { caller: nobody, isInUse: false, settings: {} };
      const active = rows.item(0);
      const isInUse = account === null || active['account'] === account;
      const forms = [...storedForms(address, this.defaultDomain), domainEntry(address)].filter(Boolean);
      const found = await database.executeSql(findPeople(forms), [String(active['account']), ...forms]);
      const people = Array.from({ length: found.rows.length }, (_, index) => personIn(found.rows.item(index)));
      const isDomain = ({ uri }: Person): boolean => uri.startsWith('@');
      const blockedUris = people.filter((one) => isDomain(one) && one.tags.includes('blocked')).map(({ uri }) => uri);
      const caller = { address, contacts: people.filter((one) => !isDomain(one)), blockedUris };
      return { caller, isInUse, settings: objectIn(active['settings']) as Settings };
    } catch (error) {
      // A call too many is better than one that nobody hears of.
      console.warn('The phone cannot look up who calls:', error);
      return { caller: nobody, isInUse: true, settings: {} };
    }
  }
}

interface Person extends KnownPerson {
  uri: string;
  name: string;
}

const personIn = (row: Row): Person => ({
  uri: String(row['uri'] ?? '').toLowerCase(),
  name: String(row['name'] ?? ''),
  tags: String(row['tags'] ?? '')
    .toLowerCase()
    .split(',')
    .map((tag) => tag.trim()),
  localProperties: objectIn(row['local_properties']) as KnownPerson['localProperties'],
});

function objectIn(text: Value | undefined): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(typeof text === 'string' && text ? text : '{}');
    return typeof value === 'object' && value ? (value as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}

/** The contact's own name, then the one that came along. One that only repeats the address says nothing. */
function nameOf(address: string, givenName: string, contacts: readonly Person[]): string {
  const [user = ''] = address.split('@');
  const says = (name: string): boolean =>
    !['', address.toLowerCase(), user.toLowerCase()].includes(name.trim().toLowerCase());
  return [...contacts.map(({ name }) => name), givenName].find(says) ?? (givenName || contacts[0]?.name || address);
}
