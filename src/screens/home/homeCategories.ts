import type { Contact } from '../../contacts/contact';
import { isDeletedContact } from '../../contacts/deletionMarks';
import type { IconName } from '../../core/ui/icons';
import { lastAnswer } from '../../foundation/lastAnswer';
import type { MessageCategory } from '../chat/ChatBoxProps';
import { isConferenceUri } from './contactPredicates';
import type { HomeView } from './readyBoxState';
import type { ReadyBoxProps } from './route';

/** A tab of the contact list, or a filter of the open chat. */
export interface NavigationItem {
  key: string;
  title: string;
  /** Where the title has no room. */
  caption?: string;
  icon: IconName;
  selected: boolean;
}

const groupNames: [icon: IconName, names: string[]][] = [
  ['human-male-female-child', ['family', 'families', 'kids']],
  ['home-heart', ['home']],
  ['account-multiple-outline', ['friend', 'friends', 'buddies']],
  ['briefcase', ['work', 'works', 'job', 'office']],
  ['briefcase-account', ['colleague', 'colleagues']],
  ['account-tie', ['team']],
  ['email', ['email', 'emails', 'mail']],
  ['office-building', ['business', 'company']],
  ['briefcase-account-outline', ['clients', 'client']],
  ['school', ['school']],
  ['crown', ['vip']],
];
const groupIcons = new Map(groupNames.flatMap(([icon, names]) => names.map((name) => [name, icon] as const)));

/** Tags that are no groups of the user's: they have a tab of their own, or the app sets them for itself. */
const ownTags = new Set([
  'all',
  'deleted',
  'graveyard',
  'chat',
  'messages',
  'favorite',
  'blocked',
  'tel',
  'conference',
  'test',
  'autoanswer',
  'calls',
  'recent',
  'missed',
  'bypassdnd',
  'muted',
  'noread',
  'history',
  'contact',
]);

interface ContactFacts {
  /** Contacts that aren't in the Deleted folder. */
  live: number;
  hasDeleted: boolean;
  /** Under which tabs somebody is found. */
  categories: ReadonlySet<string>;
  /** As the user wrote them, in order. */
  groups: readonly string[];
}

/** A room is known by its address, and a chat has messages. */
const categoriesOf = ({ tags, uri }: Contact): string[] => [
  ...tags,
  ...(isConferenceUri(uri) ? ['conference'] : []),
  ...(tags.includes('chat') ? ['messages'] : []),
];

/** Read once for each new list: thousands of contacts are no matter while somebody types. */
export const contactFacts = lastAnswer((contacts: readonly Contact[]): ContactFacts => {
  const listed = contacts.filter((contact) => !isDeletedContact(contact));
  const categories = new Set(listed.flatMap(categoriesOf));
  const groups = new Set(
    [...categories].map((tag) => tag.trim()).filter((tag) => tag && !ownTags.has(tag.toLowerCase())),
  );
  return { live: listed.length, hasDeleted: listed.length < contacts.length, categories, groups: [...groups].sort() };
});

export const isDeletedMode = (contactsFilter: string | null): boolean =>
  contactsFilter === 'deleted' || contactsFilter === 'graveyard';

/** The tabs below the contact list, left to right. */
export function navigationItems(view: HomeView): NavigationItem[] {
  const { contactsFilter, graveyardCount } = view;
  const { hasDeleted, live } = contactFacts(view.allContacts);
  const tab = (key: string, title: string, icon: IconName): NavigationItem => ({
    key,
    title,
    icon,
    selected: key === contactsFilter,
  });
  const all = tab('all', live > 0 ? `All ${live}` : 'All', 'account-multiple');
  const deleted = tab('deleted', 'Deleted', 'delete');
  if (isDeletedMode(contactsFilter))
    return [
      all,
      ...(hasDeleted ? [deleted] : []),
      ...(graveyardCount > 0 || contactsFilter === 'graveyard'
        ? [tab('graveyard', 'Graveyard', 'delete-forever')]
        : []),
    ];
  return [all, ...tabsWithContacts(view, tab), ...(hasDeleted || graveyardCount > 0 ? [deleted] : [])];
}

type MakeTab = (key: string, title: string, icon: IconName) => NavigationItem;

function tabsWithContacts(view: HomeView, tab: MakeTab): NavigationItem[] {
  const { inviteContacts, navigationItems: has, shareToContacts } = view;
  const { categories, groups } = contactFacts(view.allContacts);
  const hasRooms = categories.has('conference') || Object.keys(view.myInvitedParties).length > 0;
  const offered: [boolean, NavigationItem][] = [
    [has.recent, { ...tab('recent', 'Recent', 'history'), selected: view.historyPeriodFilter === 'recent' }],
    [categories.has('messages'), tab('messages', 'Messages', 'message-text')],
    [true, tab('calls', 'Calls', 'phone')],
    [view.favoriteUris.length > 0, tab('favorite', 'Favorites', 'star')],
    [view.hasAutoAnswerContacts, tab('autoanswer', 'Auto answer', 'account-heart')],
    [categories.has('tel'), tab('tel', 'Tel', 'dialpad')],
    [view.missedCalls.length > 0, tab('missed', 'Missed', 'phone-missed')],
    [view.blockedUris.length > 0, tab('blocked', 'Blocked', 'block-helper')],
    [hasRooms && !inviteContacts, tab('conference', 'Conference', 'account-group')],
    [!shareToContacts && !inviteContacts, tab('test', 'Test', 'test-tube')],
  ];
  return [
    ...offered.filter(([isOffered]) => isOffered).map(([, item]) => item),
    ...groups.map((group) => tab(group, capitalized(group), groupIcons.get(group.toLowerCase()) ?? 'tag')),
  ];
}

const capitalized = (text: string): string => text.slice(0, 1).toUpperCase() + text.slice(1);

const messageCategories: (Omit<NavigationItem, 'selected'> & { key: MessageCategory })[] = [
  { key: 'text', title: 'Text', icon: 'text' },
  { key: 'links', title: 'Links', icon: 'link-variant' },
  { key: 'audio', title: 'Audio', icon: 'microphone' },
  { key: 'image', title: 'Image', icon: 'image' },
  { key: 'video', title: 'Video', icon: 'video' },
  { key: 'location', title: 'Locations', caption: 'Place', icon: 'map-marker' },
  { key: 'other', title: 'Other', caption: 'Files', icon: 'file' },
];

/** Over an open chat. */
export const categoryFilterItems = ({ messagesCategoryFilter }: HomeView): NavigationItem[] =>
  messageCategories.map((category) => ({ ...category, selected: category.key === messagesCategoryFilter }));

export const categorySortItems = ({ pinned }: HomeView): NavigationItem[] => [
  { key: 'pinned', title: 'Pinned', caption: 'Pin', icon: 'pin', selected: pinned },
];

/** Their tabs are there without a contact that is tagged like them. */
const untagged = new Set(['calls', 'recent', 'autoanswer', 'graveyard', 'all', 'test']);

type Listed = Pick<ReadyBoxProps, 'allContacts' | 'blockedUris' | 'favoriteUris' | 'missedCalls'>;

/** Nobody is left under the category that the list shows. */
export function isEmptied(filter: string, { allContacts, blockedUris, favoriteUris, missedCalls }: Listed): boolean {
  const { categories, hasDeleted } = contactFacts(allContacts);
  if (untagged.has(filter)) return false;
  if (filter === 'missed') return missedCalls.length === 0;
  if (filter === 'deleted') return !hasDeleted;
  if (filter === 'blocked' && blockedUris.length === 0) return true;
  if (filter === 'favorite' && favoriteUris.length === 0) return true;
  return !categories.has(filter);
}
