import {
  type Caller,
  callerForms,
  domainEntry,
  isAutoAnswered,
  keptPstnRules,
  type KnownPerson,
  type Refusal,
  refusalOf,
  ringingName,
  settingsOfClosedApp,
  silencedBy,
  storedForms,
} from '../../src/calls/callerRules';
import type { Database, Databases, Row, Value } from '../../src/platform/database';
import type { Os } from '../../src/platform/device';
import type { KeyValue } from '../../src/platform/keyValue';
import { nameOnCard, type PhoneBookCards } from './PhoneBookCards';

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

interface Question {
  account: string;
  address: string;
  /** Else they write. */
  isCall: boolean;
  /** How they call themselves. */
  ownName: string;
  isAppClosed: boolean;
  /** The phone's own do-not-disturb is on. */
  isPhoneSilent: boolean;
}

type Settings = Parameters<typeof refusalOf>[1];

const ACTIVE_ACCOUNT =
  'select account, settings from accounts where active = 1 order by last_active_timestamp desc limit 1';

const COLUMNS = 'uri, name, tags, local_properties, deleted_timestamp';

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
    private readonly cards: PhoneBookCards,
    private readonly keyValue: KeyValue,
  ) {
    this.database = databases.open('nuvra.db');
  }

  /** Null when the account that is meant isn't the one in use. */
  async judge({ account, address, ownName, isAppClosed, isCall, isPhoneSilent }: Question): Promise<Verdict | null> {
    const found = await this.look(account, address, isCall ? callerForms(address) : [address]);
    if (!found.isInUse) return null;
    const { caller, proven } = found;
    const settings = isAppClosed ? settingsOfClosedApp(found.settings) : found.settings;
    const { contacts } = caller;
    return {
      contact: contacts[0]?.uri ?? address,
      name: this.nameFor(caller, ownName),
      refusal: refusalOf(caller, settings),
      isBlocked: refusalOf(caller, {}) !== null,
      silencedBy: silencedBy(contacts, settings, isPhoneSilent),
      isMuted: silencedBy(contacts, {}) !== null,
      isAutoAnswered: isAutoAnswered(proven, settings, this.os),
    };
  }

  /** Everybody's name for a caller, or the address. */
  async nameOf(address: string): Promise<string> {
    const { caller } = await this.look(null, address, callerForms(address));
    return this.nameFor(caller, '');
  }

  /** As the user calls them in the app, or in the phone book, and then as they call themselves. */
  private nameFor({ address, contacts }: KnownCaller, ownName: string): string {
    const cards = callerForms(address).flatMap((form) => this.cards.find(form));
    return ringingName(address, [...contacts, ...cards.map((card) => ({ name: nameOnCard(card) }))], ownName);
  }

  /** `forms`: as whom they are looked up, the address itself first. */
  private async look(account: string | null, address: string, forms: readonly string[]): Promise<Found> {
    const nobody = { caller: { address, contacts: [], blockedUris: [] }, proven: [], settings: {} };
    try {
      const database = await this.database;
      const { rows } = await database.executeSql(ACTIVE_ACCOUNT);
      if (rows.length === 0) return { ...nobody, isInUse: false };
      const active = rows.item(0);
      const user = String(active['account']);
      const domain = domainEntry(address);
      const settings = objectIn(active['settings']) as Settings;
      const pstnRules = keptPstnRules(objectIn(await this.keyValue.get('configuration')), settings);
      const [domains, proven, ...others] = await Promise.all([
        domain ? peopleAt(database, user, [domain]) : [],
        ...forms.map((form) => peopleAt(database, user, storedForms(form, user, pstnRules))),
      ]);
      const contacts = [proven!, ...others].flat();
      const ownForms = storedForms(address, user, pstnRules);
      const owners = proven!.filter(({ uri }) => ownForms.includes(uri));
      const blockedUris = domains.filter(({ tags }) => tags.includes('blocked')).map(({ uri }) => uri);
      return {
        caller: { address, contacts, blockedUris },
        proven: owners.length > 0 ? owners : proven!,
        isInUse: account === null || user === account,
        settings,
      };
    } catch (error) {
      // A call too many is better than one that nobody hears of.
      console.warn('The phone cannot look up who calls:', error);
      return { ...nobody, isInUse: true };
    }
  }
}

interface Found {
  caller: KnownCaller;
  /** Whose address it is, as the app judges it: those who have it as their main one, else those who list it. */
  proven: readonly Person[];
  isInUse: boolean;
  settings: Settings;
}

interface KnownCaller extends Caller {
  contacts: readonly Person[];
}

interface Person extends KnownPerson {
  uri: string;
  name: string;
}

async function peopleAt(database: Database, account: string, forms: readonly string[]): Promise<Person[]> {
  const { rows } = await database.executeSql(findPeople(forms), [account, ...forms]);
  return Array.from({ length: rows.length }, (_, index) => personIn(rows.item(index)));
}

const personIn = (row: Row): Person => ({
  uri: String(row['uri'] ?? '').toLowerCase(),
  name: String(row['name'] ?? ''),
  tags: String(row['tags'] ?? '')
    .toLowerCase()
    .split(',')
    .map((tag) => tag.trim()),
  localProperties: objectIn(row['local_properties']) as KnownPerson['localProperties'],
  deletedTimestamp: String(row['deleted_timestamp'] ?? ''),
});

function objectIn(text: Value | undefined): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(typeof text === 'string' && text ? text : '{}');
    return typeof value === 'object' && value ? (value as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}
