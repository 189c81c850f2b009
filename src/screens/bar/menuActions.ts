import type { Contact } from '../../contacts/contact';
import { showThemedAlert } from '../../core/ui/themedAlert';
import { phone } from '../../platform/phone';
import { roomOfTwo } from '../home/conferenceRoom';
import type { DialogFlag } from './barState';
import { locationActions } from './locationActions';
import type { NavigationBar } from './NavigationBar';
import { oneTimeCode } from './oneTimeCode';

type Act = (bar: NavigationBar) => void;

const open =
  (dialog: DialogFlag): Act =>
  (bar) =>
    bar.turn(dialog, true);

const withContact =
  (act: (contact: Contact, bar: NavigationBar) => void): Act =>
  (bar) => {
    const { selectedContact } = bar.props;
    if (selectedContact) act(selectedContact, bar);
  };

function exportKey(bar: NavigationBar, backupKey: boolean): void {
  bar.setState({ privateKeyPassword: oneTimeCode(), backupKey });
  bar.props.showExportPrivateKeyModalFunc();
}

function meetInRoom({ uri }: Contact, { props }: NavigationBar): void {
  const room = `${roomOfTwo(props.accountId, uri)}@${props.defaultConferenceDomain || phone.deployment.conferenceDomain}`;
  console.log('[conferenceCallNow] starting video conference room=', room, 'inviting peer=', uri);
  void props.startConference(room, { audio: true, video: true, participants: [uri] });
}

/** What the entries of the menus do. */
const actions = {
  about: open('showAboutModal'),
  addContact: open('showAddContactModal'),
  deleteFileTransfers: open('showDeleteFileTransfers'),
  deleteMessages: open('showDeleteHistoryModal'),
  doNotDisturb: open('showDndModal'),
  exportData: open('showExportDataModal'),
  freeUpSpace: open('showFreeUpSpaceModal'),
  generatePrivateKey: open('showGenerateKeysModal'),
  logOut: open('showSwitchAccountModal'),
  openRefetchMessages: open('showRefetchMessagesModal'),
  preferences: open('showPreferencesModal'),
  shareConferenceLinkModal: open('showConferenceLinkModal'),

  displayName: (bar) => bar.openContactEditor(),
  editContact: (bar) => bar.openContactEditor(),
  editConference: open('showEditConferenceModal'),
  showPublicKey: (bar) => bar.openContactEditor({ showPublicKey: true }),

  exportPrivateKey: (bar) => (bar.props.publicKey ? exportKey(bar, false) : bar.props.showImportModal()),
  backupPrivateKey: (bar) =>
    bar.props.publicKey
      ? exportKey(bar, true)
      : showThemedAlert('No private key', 'There is no private key on this device yet.'),
  restorePrivateKey: ({ props }) => props.showRestoreKeyModalFunc(),
  sendPublicKey: withContact(({ uri }, { props }) => void props.sendPublicKey(uri)),

  toggleFavorite: withContact((contact, { props }) => props.toggleFavorite(contact)),
  toggleBlocked: withContact((contact, { props }) => props.toggleBlocked(contact)),
  deleteContact: withContact(({ uri }, { props }) => void props.softDeleteContacts([uri])),
  anonymous: ({ props }) => void props.toggleRejectAnonymous(),

  audio: withContact(({ uri }, { props }) => void props.startCall(uri, { audio: true, video: false })),
  video: withContact(({ uri }, { props }) => void props.startCall(uri, { audio: true, video: true })),
  toggleAutoDialer: withContact((contact, bar) => {
    const { autoDialer, toggleAutoDialer } = bar.props;
    if (autoDialer.uri === contact.uri) toggleAutoDialer(contact);
    else bar.turn('showAutoDialerModal', true);
  }),
  conference: ({ props }) => props.showConferenceModalFunc(),
  conferenceCallNow: withContact(meetInRoom),
  toggleAutoAnswerMode: ({ props }) => props.toggleAutoAnswerMode(),
  callMeMaybe: ({ props }) => props.toggleCallMeMaybeModal(),

  ...locationActions,

  backupContacts: ({ props }) => void props.backupContacts(),
  importContacts: ({ props }) => void props.openImportContacts(),
  backupMessages: ({ props }) => void props.backupMessages(),
  restoreMessages: ({ props }) => void props.openRestoreMessages(),

  resumeTransfers: ({ props }) => props.resumeTransfers(),
  logs: ({ props }) => void props.showLogs(),
  appSettings: () => void phone.permissions.openSettings(),
} satisfies Record<string, Act>;

export type MenuAction = keyof typeof actions;
export const menuActions: Record<MenuAction, Act> = actions;
