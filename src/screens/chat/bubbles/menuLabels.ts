import type { IconName } from '../../../core/ui/icons';

const primary = /^(?:Reply$|Copy$|Full screen$|Share location point$|Forward)/;
const primaryWhenFailed = /^(?:Resend$|Delete)/;

/** Within reach of the thumb that has just opened the menu. */
export const isPrimaryLabel = (label: string, failed: boolean): boolean =>
  primary.test(label) || (failed && primaryWhenFailed.test(label));

export const isDestructiveLabel = (label: string): boolean => label.startsWith('Delete');

/** "Full screen", else the first word. */
export const shortLabel = (label: string): string => (label === 'Full screen' ? label : label.split(' ', 1)[0]!);

type Icons = readonly (readonly [label: RegExp, icon: IconName])[];

const primaryIcons: Icons = [
  [/^Reply$/, 'reply'],
  [/^Copy$/, 'content-copy'],
  [/^Full screen$/, 'fullscreen'],
  [/^Resend$/, 'send'],
  [/^Delete/, 'delete'],
  [/^Share location point$/, 'share-variant'],
  [/^Forward/, 'share'],
];

const secondaryIcons: Icons = [
  [/^Delete/, 'delete'],
  [/^Edit(?: caption)?$/, 'file-document-edit'],
  [/^Pin$/, 'pin'],
  [/^Unpin$/, 'pin-off'],
  [/^Share location track$/, 'map-marker-multiple'],
  [/^Open track in Maps$/, 'map'],
  [/^Share/, 'share'],
  [/^Download/, 'cloud-download'],
  [/^Email$/, 'email'],
  [/^Resend$/, 'send'],
  [/^Open$/, 'folder-open'],
  [/^Pause$/, 'pause'],
  [/^Resume$/, 'play'],
  [/^Meet me there\.\.\.$/, 'map-marker-account'],
];

const iconIn = (icons: Icons, label: string): IconName =>
  icons.find(([form]) => form.test(label))?.[1] ?? 'circle-small';

export const primaryIconFor = (label: string): IconName => iconIn(primaryIcons, label);
export const secondaryIconFor = (label: string): IconName => iconIn(secondaryIcons, label);
