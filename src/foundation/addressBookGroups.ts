/** A group of the server's address book, as far as these rules look at it. */
export interface ServerGroup {
  id?: string;
  name?: string;
  attributes?: unknown;
}

/** Groups that every device of the user knows, each a kind of its own. */
export const GROUP_KINDS = ['calls', 'tel', 'blocked', 'conference', 'missed', 'favorites'] as const;
export type GroupKind = (typeof GROUP_KINDS)[number];

export const TAG_FOR_KIND: Readonly<Record<GroupKind, string>> = {
  calls: 'calls',
  tel: 'tel',
  blocked: 'blocked',
  conference: 'conference',
  missed: 'missed',
  favorites: 'favorite',
};

export const RESERVED_ID_FOR_KIND: Readonly<Record<GroupKind, string>> = {
  calls: '_calls',
  tel: '_tel',
  blocked: '_blocked',
  conference: '_conference',
  missed: '_missed',
  favorites: '_favorites',
};

/** By group id, older ids too. */
export const RESERVED_GROUP_KEYS: ReadonlyMap<string, string> = new Map([
  ['_messages', 'messages'],
  ['favorites', 'favorites'],
  ...GROUP_KINDS.map((kind) => [RESERVED_ID_FOR_KIND[kind], kind] as const),
]);

/** Flags of a contact that never become groups. */
export const NON_GROUP_TAGS: ReadonlySet<string> = new Set([
  'bypassdnd',
  'muted',
  'noread',
  'history',
  'caregiver',
  'autoanswer',
  'phone',
  'email',
]);

/** Groups that each device derives by itself. */
export const AUTO_LOCAL_GROUPS: ReadonlySet<string> = new Set(['messages', 'chat', 'calls', 'recent']);
/** Those of them whose members follow what happens. */
export const DYNAMIC_LOCAL_GROUPS: ReadonlySet<string> = new Set(['calls', 'recent']);

const TRASH_ID = '_deleted';
const TRASH_NAME = 'deleted';

const nameForTag = new Map([
  ['favorite', 'Favorites'],
  ['blocked', 'Blocked'],
  ['tel', 'Tel'],
  ['chat', 'Messages'],
]);
const tagForName = new Map([
  ['favorites', 'favorite'],
  ['blocked', 'blocked'],
  ['tel', 'tel'],
]);

export function capitalizeGroup(name: string): string {
  const trimmed = name.trim();
  return trimmed.charAt(0).toUpperCase() + trimmed.slice(1);
}

export function tagToGroupName(tag: string): string {
  return nameForTag.get(tag.toLowerCase()) ?? capitalizeGroup(tag);
}

export function groupNameToTag(name: string): string {
  const trimmed = name.trim();
  return tagForName.get(trimmed.toLowerCase()) ?? trimmed;
}

/** Leftovers of older address books, which are not kept. */
export function isPurgeGroup(name: string): boolean {
  const lower = name.trim().toLowerCase();
  return lower === 'contact' || (lower.startsWith('[') && lower.endsWith(']'));
}

export function isPurgeTag(tag: string): boolean {
  return isPurgeGroup(tag) || isPurgeGroup(tagToGroupName(tag));
}

export function groupKind(group: ServerGroup): string {
  const attributes = group.attributes;
  const kind = typeof attributes === 'object' && attributes && 'kind' in attributes ? attributes.kind : null;
  return typeof kind === 'string' ? kind.trim().toLowerCase() : '';
}

export function groupIsShared(group: ServerGroup): boolean {
  return groupKind(group) !== '';
}

export function groupKey(group: ServerGroup): string {
  const kind = groupKind(group);
  if (isGroupKind(kind)) return kind;
  return RESERVED_GROUP_KEYS.get(group.id ?? '') ?? (group.name ?? '').trim().toLowerCase();
}

export function tagForGroup(group: ServerGroup): string {
  const kind = groupKind(group);
  if (isGroupKind(kind)) return TAG_FOR_KIND[kind];
  return groupNameToTag(capitalizeGroup(RESERVED_GROUP_KEYS.get(group.id ?? '') ?? group.name ?? ''));
}

export function isDeviceLocalGroup(key: string, group: ServerGroup): boolean {
  return AUTO_LOCAL_GROUPS.has(key) && !groupIsShared(group);
}

export function isDeviceLocalName(name: string): boolean {
  return AUTO_LOCAL_GROUPS.has(name) && !isGroupKind(name);
}

/** The server's own trash, which is no group of the user's. */
export function isForeignGroup(group: ServerGroup | null | undefined): boolean {
  return !!group && (group.id === TRASH_ID || (group.name ?? '').trim().toLowerCase() === TRASH_NAME);
}

export function isForeignTag(tag: string): boolean {
  return tagToGroupName(tag).toLowerCase() === TRASH_NAME;
}

function isGroupKind(text: string): text is GroupKind {
  return (GROUP_KINDS as readonly string[]).includes(text);
}
