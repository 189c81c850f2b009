import { userPart } from '../foundation/addressParts';

/** Somebody whose names may stand in a text. */
interface Known {
  name: string;
  organization: string;
  uri: string;
  uris: readonly string[];
}

// A user part is looked for only where a run of its characters begins: a long run without "@" is read once, not once for
// each of its characters.
const email = /(?<![\w.%+-])([.%+-]*)(\w[\w.%+-]*)@([A-Za-z\d.-]+\.[A-Za-z]{2,})\b/;

/**
 * Gives every e-mail address in a text another user and domain, and whoever is known another name, number and
 * organisation: the same ones wherever they stand again.
 */
export function anonymizeEmails(text: string, people: readonly Known[] = []): string {
  if (!text) return text;
  const addresses = new Map<string, string>();
  const domains = new Map<string, string>();
  const names = inventedNames(people);
  return text.replace(anyOf(names), (found: string, before: string, user: string, domain: string) => {
    if (!domain) return names.get(found)!;
    const newDomain = remembered(domains, domain, (count) => `example${count + 1}.com`);
    return before + remembered(addresses, `${user}@${domain}`, (count) => `${inventedUser(count)}@${newDomain}`);
  });
}

/** By what they stand for. */
function inventedNames(people: readonly Known[]): Map<string, string> {
  const names = new Map<string, string>();
  const invent = (name: string, other: string): void => {
    for (const written of [name, JSON.stringify(name).slice(1, -1)]) names.set(written, other);
  };
  for (const [index, { name, organization, uri, uris }] of people.entries()) {
    const person = index + 1;
    invent(name.trim(), `person${person}`);
    invent(organization.trim(), `organisation${person}`);
    for (const [place, number] of [...new Set([uri, ...uris])].map(userPart).entries()) {
      const digits = /^(?:\+|00)?(\d{3,})$/.exec(number.replace(/[\s()./_-]/g, ''))?.[1];
      if (!digits) continue;
      for (const written of [number, `+${digits}`, `00${digits}`, digits])
        names.set(written, `number${person}-${place + 1}`);
    }
  }
  names.delete('');
  return names;
}

/** An address, or a name where it stands as a whole. */
function anyOf(names: ReadonlyMap<string, string>): RegExp {
  if (names.size === 0) return new RegExp(email, 'g');
  const longestFirst = [...names.keys()].sort((one, other) => other.length - one.length);
  const literal = longestFirst.map((name) => name.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')).join('|');
  return new RegExp(`${email.source}|(?<![\\p{L}\\p{N}])(?:${literal})(?![\\p{L}\\p{N}])`, 'gu');
}

function inventedUser(count: number): string {
  const round = Math.floor(count / 2) + 1;
  return (count % 2 ? 'bob' : 'alice') + (round > 1 ? round : '');
}

function remembered(known: Map<string, string>, key: string, invent: (count: number) => string): string {
  const found = known.get(key) ?? invent(known.size);
  known.set(key, found);
  return found;
}
