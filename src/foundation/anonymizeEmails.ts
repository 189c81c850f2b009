// A user part is looked for only where a run of its characters begins: a long run without "@" is read once, not once for
// each of its characters.
const email = /(?<![\w.%+-])([.%+-]*)(\w[\w.%+-]*)@([A-Za-z\d.-]+\.[A-Za-z]{2,})\b/g;

/** Gives every e-mail address in a text another user and domain, the same ones wherever it stands again. */
export function anonymizeEmails(text: string): string {
  if (!text) return text;
  const addresses = new Map<string, string>();
  const domains = new Map<string, string>();
  return text.replace(email, (_, before: string, user: string, domain: string) => {
    const newDomain = remembered(domains, domain, (count) => `example${count + 1}.com`);
    return before + remembered(addresses, `${user}@${domain}`, (count) => `${inventedUser(count)}@${newDomain}`);
  });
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
