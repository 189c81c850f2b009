import type { Contact } from '../../contacts/contact';
import { isSameContact } from '../home/homeRules';
import type { Submenu } from './menuEntries';

const dialogs = [
  'showAboutModal',
  'showActiveSharesModal',
  'showAddContactModal',
  'showAutoDialerModal',
  'showConferenceLinkModal',
  'showDeleteAccountModal',
  'showDeleteFileTransfers',
  'showDeleteHistoryModal',
  'showDndModal',
  'showEditConferenceModal',
  'showEditContactModal',
  'showExportDataModal',
  'showFreeUpSpaceModal',
  'showGenerateKeysModal',
  'showPreferencesModal',
  'showRefetchMessagesModal',
  'showRequestLocationModal',
  'showSwitchAccountModal',
] as const;
const menus = ['menuVisible', 'keyMenuVisible', 'storageMenuVisible', 'settingsMenuVisible'] as const;

export type DialogFlag = (typeof dialogs)[number];
export type MenuFlag = 'menuVisible' | Submenu;

export interface BarState extends Record<DialogFlag | MenuFlag, boolean> {
  /** Whose location sessions are listed; null for everybody's. */
  activeSharesFilterUri: string | null;
  /** Whose chat was open when the dialogs opened. */
  openContact: Contact | null;
  /** Whom the contact editor edits: the open contact or the user himself where nobody is named. */
  editTarget: Contact | null;
  /** The contact editor shows the public key. */
  showPublicKey: boolean;
  /** The code that opens the exported key. */
  privateKeyPassword: string;
  /** The export is for the user's own safe-keeping. */
  backupKey: boolean;
}

const off = <Flag extends string>(flags: readonly Flag[]): Record<Flag, boolean> =>
  Object.fromEntries(flags.map((flag) => [flag, false])) as Record<Flag, boolean>;

export const closedMenus = Object.freeze(off(menus));
const closedDialogs = Object.freeze(off(dialogs));

/** What was asked about one contact must not be answered about another, or about the whole device. */
export function closedWithChat(selectedContact: Contact | null, { openContact }: BarState): Partial<BarState> | null {
  if (selectedContact === openContact) return null;
  const isOther = !isSameContact(selectedContact, openContact);
  return { ...(isOther && { ...closedDialogs, ...closedMenus }), openContact: selectedContact };
}

export const firstBarState = (): BarState => ({
  ...closedDialogs,
  ...closedMenus,
  activeSharesFilterUri: null,
  openContact: null,
  editTarget: null,
  showPublicKey: false,
  privateKeyPassword: '',
  backupKey: false,
});
