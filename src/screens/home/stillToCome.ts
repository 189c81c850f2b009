import type { MenuAction } from './menuActions';
import type { Submenu } from './menuEntries';

/** What the menus leave out until the app can do it. The list only shrinks. */
export const stillToCome: ReadonlySet<MenuAction | Submenu> = new Set<MenuAction | Submenu>([
  'shareConferenceLinkModal',
]);
