import type { Contact } from '../contacts/contact';
import { userPart } from '../foundation/addressParts';
import { anonymizeEmails } from '../foundation/anonymizeEmails';

type Person = Pick<Contact, 'name' | 'organization' | 'uri' | 'uris'>;

const words = /[\p{L}\p{N}+]+/gu;
const isNumber = /^\+?\d{5,}$/;

/** Says which lines are about the same person, but not who that is. */
export function anonymizeLog(log: string, people: readonly Person[]): string {
  return anonymizeEmails(withoutSecrets(log, secretsOf(people)));
}

function secretsOf(people: readonly Person[]): Map<string, string> {
  const secrets = new Map<string, string>();
  const hide = (secret: string, as: string): void => {
    if (secret && !secrets.has(secret)) secrets.set(secret, as);
  };
  for (const [index, { name, organization, uri, uris }] of people.entries()) {
    hide(name.trim(), `person${index + 1}`);
    hide(organization.trim(), `company${index + 1}`);
    for (const [place, number] of [uri, ...uris].map(userPart).entries())
      if (isNumber.test(number)) hide(number, `number${index + 1}-${place}`);
  }
  return secrets;
}

/** Only where they stand as a whole. Found by their first words: a log is long, and may know thousands of people. */
function withoutSecrets(text: string, secrets: ReadonlyMap<string, string>): string {
  const byFirstWord = new Map<string, string[]>();
  for (const secret of [...secrets.keys()].sort((one, other) => other.length - one.length)) {
    const [first] = secret.match(words) ?? [];
    if (first) byFirstWord.set(first, [...(byFirstWord.get(first) ?? []), secret]);
  }
  let hidden = '';
  let done = 0;
  for (const { 0: first, index } of text.matchAll(words)) {
    const startOf = (secret: string): number => index - secret.indexOf(first);
    const secret = byFirstWord.get(first)?.find((one) => startOf(one) >= done && isWholeAt(text, startOf(one), one));
    if (!secret) continue;
    hidden += text.slice(done, startOf(secret)) + secrets.get(secret)!;
    done = startOf(secret) + secret.length;
  }
  return hidden + text.slice(done);
}

const isWholeAt = (text: string, start: number, secret: string): boolean =>
  text.startsWith(secret, start) &&
  !/^[\p{L}\p{N}]/u.test(text.slice(start + secret.length, start + secret.length + 2));
