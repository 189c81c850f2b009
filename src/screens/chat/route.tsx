import { effectivePstnRules } from '../../accounts/settings/settingRules';
import { lastAnswer } from '../../foundation/lastAnswer';
import { metadataLookups } from '../../messaging/metadataLookups';
import type {
  CallRecordOperations,
  ConversationOperations,
  ConversationProps,
  FileOperations,
  LocationProps,
  ScreenProps,
} from './ChatBoxProps';
import type { Nuvra } from '../../core/Nuvra';
import { shownName } from '../../core/shownValues';

// A screen is drawn again when one of its properties is another object, so these stay the same while they can.
const nothing = Object.freeze({});
const rulesOf = lastAnswer(effectivePstnRules);
const lookupsOf = lastAnswer(metadataLookups);
const liveShares = lastAnswer((own: Record<string, unknown>, mirrored: Record<string, unknown>) => ({
  ...own,
  ...mirrored,
}));

export const screenProps = ({ _signInAnew, isLandscape, setFullScreen, state }: Nuvra): ScreenProps => ({
  orientation: state.orientation,
  isLandscape,
  isTablet: state.isTablet,
  insets: state.insets,
  appBarHeight: state.appBarHeight,
  fontScale: state.fontScale,
  dark: state.dark,
  appState: state.appState,
  fullScreen: state.fullScreen,
  setFullScreen,
  signInAnew: state.passwordChanged ? _signInAnew : null,
});

export function conversationProps({ _drafts, state }: Nuvra): ConversationProps {
  // Without a chat, nothing of the one that was open last.
  const messagesMetadata = state.selectedContact ? state.messagesMetadata : nothing;
  const { byId, byOriginalId } = lookupsOf(state.messagesMetadata);
  return {
    drafts: _drafts,
    selectedContact: state.selectedContact,
    contactMessages: state.contactMessages,
    messagesMetadata,
    messagesMetadataById: byId,
    messagesMetadataByOriginalId: byOriginalId,
    transferProgress: state.transferProgress,
    totalMessageExceeded: state.totalMessageExceeded,
    messageZoomFactor: String(state.messageZoomFactor),
    isStrangersChat: state.isStrangersChat,
    isFilterCut: state.isFilterCut,
    quotedMessages: state.quotedMessages,
    pinned: state.pinned,
    searchMessages: state.searchMessages,
    inviteContacts: state.inviteContacts,
    isTyping: state.isTyping,
    chatScrollTrigger: state.chatScrollTrigger,
    keys: state.keys,
    account: state.account,
    myDisplayName: shownName(state),
    call: state.incomingCall ?? state.currentCall,
    defaultDomain: state.defaultDomain,
    pstnRules: rulesOf(state.pstnRules, state.accountSetting),
  };
}

export const conversationOperations = (root: Nuvra): ConversationOperations => ({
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

export const callRecordOperations = (root: Nuvra): CallRecordOperations => ({
  openCallTrace: root.openCallTrace,
  openQosSummary: root.openQosSummary,
});

export const fileOperations = (root: Nuvra): FileOperations => ({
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

export const locationProps = (root: Nuvra): LocationProps => ({
  locationData: root.state.selectedContact ? root.state.locationData : nothing,
  localOwnerCoordsByMid: root.state.localOwnerCoordsByMid,
  activeRemoteSharesByUri: root.state.activeRemoteSharesByUri,
  // Where both share with an address, the user's other device is told.
  activeLocationShares: liveShares(root.state.activeLocationShares, root.state.activeRemoteSharesByUri),
  incomingLocationShareUris: root.state.incomingLocationShareUris,
  shareRows: root.state.shareRows,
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
