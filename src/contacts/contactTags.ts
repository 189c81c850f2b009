import type { Contact } from './contact';

/** Tags are compared trimmed and without regard to case. */
export function hasTag({ tags }: { tags: readonly string[] }, tag: string): boolean {
  return tags.some((one) => plain(one) === tag);
}

export function without(tags: readonly string[], ...unwanted: string[]): string[] {
  return tags.filter((tag) => !unwanted.includes(plain(tag)));
}

export function withTag(tags: readonly string[], tag: string): string[] {
  return [...without(tags, tag), tag];
}

/** As they are stored. "history" is what older versions called "calls". */
export function storedTags(tags: readonly string[]): string[] {
  const known = new Set(tags.map(plain).filter(Boolean));
  if (known.delete('history')) known.add('calls');
  return known.has('blocked') ? without([...known], 'favorite', 'bypassdnd', 'muted') : [...known];
}

/** Nobody is blocked and a favorite: such a tag would be gone as soon as it is stored. */
export const canTake = (tags: readonly string[], tag: string): boolean =>
  hasTag({ tags: storedTags([...tags, tag]) }, plain(tag));

/**
 * What goes with the star: only a favourite can be a caregiver, or be answered by itself, for nobody else has a switch to turn
 * that off. Null where no star was lost: another device may tell of the caregiver first.
 */
export function withoutStar(
  before: readonly string[],
  { localProperties, tags }: Pick<Contact, 'localProperties' | 'tags'>,
): Pick<Contact, 'localProperties' | 'tags'> | null {
  if (!hasTag({ tags: before }, 'favorite') || hasTag({ tags }, 'favorite')) return null;
  const { autoanswer, caregiver } = localProperties ?? {};
  return {
    tags: without(tags, 'autoanswer', 'caregiver'),
    localProperties:
      autoanswer || caregiver ? { ...localProperties, autoanswer: false, caregiver: false } : localProperties,
  };
}

/** Whoever was deleted and comes back by themselves is a stranger: the user hasn't chosen them again. */
export const withoutRights = ({
  localProperties,
  tags,
}: Pick<Contact, 'localProperties' | 'tags'>): Pick<Contact, 'localProperties' | 'tags'> => ({
  tags: without(tags, 'favorite', 'bypassdnd', 'autoanswer', 'caregiver'),
  localProperties: { ...localProperties, autoanswer: false, caregiver: false, isStranger: true },
});

function plain(tag: string): string {
  return tag.trim().toLowerCase();
}
