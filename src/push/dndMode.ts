import type { Contact } from '../contacts/contact';
import { hasTag, without } from '../contacts/contactTags';
import type { DndMode } from './systemRows';

const tagOf: Record<DndMode, string | null> = { bypass: 'bypassdnd', default: null, mute: 'muted' };

export function dndModeOf(contact: Pick<Contact, 'tags'>): DndMode {
  if (hasTag(contact, 'bypassdnd')) return 'bypass';
  return hasTag(contact, 'muted') ? 'mute' : 'default';
}

export function tagsFor(mode: DndMode, { tags }: Pick<Contact, 'tags'>): string[] {
  const others = without(tags, 'bypassdnd', 'muted').map((tag) => tag.trim().toLowerCase());
  const own = tagOf[mode];
  return own ? [...others, own] : others;
}
