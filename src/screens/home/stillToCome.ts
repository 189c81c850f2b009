import type { MenuAction } from './menuActions';
import type { Submenu } from './menuEntries';

/** Entries that have their place in the menus, but nothing yet that they could do. */
const actionsToCome = [
  'locationSessions',
  'pauseLocation',
  'pinLocation',
  'requestLocation',
  'resumeLocation',
  'shareLocation',
  'simulateToggle',
] as const;
export type ActionToCome = (typeof actionsToCome)[number];

/** What the menus leave out until the app can do it. The list only shrinks. */
export const stillToCome: ReadonlySet<MenuAction | Submenu> = new Set<MenuAction | Submenu>([
  ...actionsToCome,
  'shareConferenceLinkModal',
]);
