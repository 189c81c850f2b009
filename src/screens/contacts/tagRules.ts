/** The groups of a contact, which it carries as tags. */

/** They have switches of their own. */
const switches = ['noread', 'bypassdnd', 'muted', 'caregiver', 'autoanswer'];
/** They tell what has happened, and nobody takes that back. */
const facts = ['messages', 'chat', 'calls', 'missed', 'recent'];

const labels = new Map([
  ['chat', 'Messages'],
  ['favorite', 'Favorites'],
]);

const plain = (tag: string): string => tag.trim().toLowerCase();

export const plainTags = (tags: readonly string[]): string[] => [...new Set(tags.map(plain))];

/** A contact for tests has no switch for read receipts. */
export const isGroup = (tag: string, tags: readonly string[]): boolean =>
  !switches.includes(tag) || (tag === 'noread' && tags.includes('test'));

export const isRemovable = (tag: string): boolean => !facts.includes(plain(tag));

export function tagLabel(tag: string): string {
  const name = tag.trim();
  return labels.get(plain(tag)) ?? name.charAt(0).toUpperCase() + name.slice(1);
}

/** A group's name as it can be stored, in any script: a comma would make two of it. */
export const sanitizeTag = (name: string): string =>
  name
    .replace(/\s+/g, ' ')
    .replace(/[^\p{L}\p{M}\p{N} _*-]/gu, '')
    .trim();

/** Groups of other contacts that this one isn't in. */
export function suggestions(existing: readonly string[], tags: readonly string[]): string[] {
  const taken = new Set(['', ...switches, ...facts, ...tags.map(plain)]);
  return existing
    .map((tag) => tag.trim())
    .filter((tag) => {
      const isNew = !taken.has(plain(tag));
      taken.add(plain(tag));
      return isNew;
    });
}

/** The switch of a caregiver goes with the favourite, and what it has switched on goes too. */
export function toggled(tags: readonly string[], tag: string): string[] {
  if (!tags.includes(tag)) return [...tags, tag];
  const gone = tag === 'favorite' ? ['favorite', 'caregiver'] : [tag];
  return tags.filter((one) => !gone.includes(one));
}
