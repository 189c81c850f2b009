import { effectivePstnRules } from '../../accounts/settings/settingRules';
import type { Nuvra } from '../../core/Nuvra';
import { shownName } from '../../core/shownValues';
import { lastAnswer } from '../../foundation/lastAnswer';
import { metadataLookups } from '../../messaging/metadataLookups';

// A screen is drawn again when one of its properties is another object, so these stay the same while they can.
const nothing: Record<string, never> = Object.freeze({});
const rulesOf = lastAnswer(effectivePstnRules);
const lookupsOf = lastAnswer(metadataLookups);
const liveShares = lastAnswer((own: Record<string, unknown>, mirrored: Record<string, unknown>) => ({
  ...own,
  ...mirrored,
}));

const screenProps = ({ _signInAnew, isLandscape, setFullScreen, state }: Nuvra) => ({
  orientation: state.orientation,
  isLandscape,
  isTablet: state.isTablet,
  insets: state.insets,
  /** Null until the bar was measured. */
  appBarHeight: state.appBarHeight,
  fontScale: state.fontScale,
  dark: state.dark,
  appState: state.appState,
  /** A viewer fills the screen. */
  fullScreen: state.fullScreen,
  setFullScreen,
  /** Given when the password was changed elsewhere. */
  signInAnew: state.passwordChanged ? _signInAnew : null,
});

function conversationProps({ _drafts, state }: Nuvra) {
  // Without a chat, nothing of the one that was open last.
  const messagesMetadata = state.selectedContact ? state.messagesMetadata : nothing;
  const { byId, byOriginalId } = lookupsOf(state.messagesMetadata);
  return {
    /** By address in lower case. They outlast the screen. */
    drafts: _drafts,
    selectedContact: state.selectedContact,
    /** Newest first. Every load makes a new list. */
    contactMessages: state.contactMessages,
    messagesMetadata,
    messagesMetadataById: byId,
    messagesMetadataByOriginalId: byOriginalId,
    transferProgress: state.transferProgress,
    /** There is no earlier page. */
    totalMessageExceeded: state.totalMessageExceeded,
    /** How many pages are loaded, as text. */
    messageZoomFactor: String(state.messageZoomFactor),
    /** The user has never written to the other side. */
    isStrangersChat: state.isStrangersChat,
    /** The filter lets more through than can be shown. */
    isFilterCut: state.isFilterCut,
    /** What shown messages answer, and that is not among them. */
    quotedMessages: state.quotedMessages,
    pinned: state.pinned,
    searchMessages: state.searchMessages,
    /** Contacts are being picked for a call: no chat shows. */
    inviteContacts: state.inviteContacts,
    /** The peer is typing. */
    isTyping: state.isTyping,
    /** Each change asks for the newest message. */
    chatScrollTrigger: state.chatScrollTrigger,
    keys: state.keys,
    account: state.account,
    myDisplayName: shownName(state),
    call: state.incomingCall ?? state.currentCall,
    defaultDomain: state.defaultDomain,
    pstnRules: rulesOf(state.pstnRules, state.accountSetting),
  };
}

const conversationOperations = (root: Nuvra) => ({
  lookupContact: root.lookupContact,
  getMessages: root.getMessages,
  getContactDateIndex: root.getContactDateIndex,
  loadEarlierMessages: root.loadEarlierMessages,
  confirmRead: root.confirmRead,
  sendMessage: root.sendMessage,
  reSendMessage: root.reSendMessage,
  deleteMessage: root.deleteMessage,
  deleteFiles: root.deleteFiles,
  canSend: root.canSend,
  pinMessage: root.pinMessage,
  unpinMessage: root.unpinMessage,
  forwardMessagesFunc: root.forwardMessages,
  postSystemNotification: root.postSystemNotification,
  setChatReactionMode: root.setChatReactionMode,
});

const callRecordOperations = (root: Nuvra) => ({
  openCallTrace: root.openCallTrace,
  openQosSummary: root.openQosSummary,
});

const fileOperations = (root: Nuvra) => ({
  downloadFile: root.downloadFile,
  autoDownloadFile: root.autoDownloadFile,
  uploadFile: root.uploadFile,
  decryptFunc: root.decryptFile,
  updateFileTransferMetadata: root.updateFileTransferMetadata,
  file2ChatMessage: root.file2ChatMessage,
  openLogAttachment: root.openLogAttachment,
  requestCameraPermission: root.requestCameraPermission,
  requestStoragePermission: root.requestStoragePermission,
});

const locationProps = (root: Nuvra) => ({
  /** By bubble id. */
  locationData: root.state.selectedContact ? root.state.locationData : nothing,
  localOwnerCoordsByMid: root.state.localOwnerCoordsByMid,
  activeRemoteSharesByUri: root.state.activeRemoteSharesByUri,
  /** By address: shared by any of the user's devices. Where two share with one address, the other one is told. */
  activeLocationShares: liveShares(root.state.activeLocationShares, root.state.activeRemoteSharesByUri),
  incomingLocationShareUris: root.state.incomingLocationShareUris,
  /** Another list whenever a share of the user starts, pauses or ends. */
  shareRows: root.state.shareRows,
  /** While the user picks something to send, the home screen hides its buttons. */
  contactStartShare: root.contactStartShare,
  contactStopShare: root.contactStopShare,
  promptMeetingRequest: root._promptMeetingRequest,
  rejectMeetingRequest: root._rejectMeetingRequest,
  isMeetingRequestAcceptable: root._locationEngine.isMeetingRequestAcceptable,
  pauseLocationShare: root.pauseLocationShare,
  resumeLocationShare: root.resumeLocationShare,
  getLocationShareState: root.getLocationShareState,
  meetMeAt: root.meetMeAt,
});

export const chatProperties = (root: Nuvra) => ({
  ...screenProps(root),
  ...conversationProps(root),
  ...conversationOperations(root),
  ...fileOperations(root),
  ...callRecordOperations(root),
  ...locationProps(root),
});
