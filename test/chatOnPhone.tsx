import { createRef } from 'react';
import type { Contact } from '../src/contacts/contact';
import type { ChatMessage } from '../src/foundation/chatMessage';
import type { ChatBox } from '../src/screens/chat/ChatBox';
import type { ChatBoxProps } from '../src/screens/chat/ChatBoxProps';
import { ChatOfContact } from '../src/screens/chat/ChatOfContact';
import { type Drawn, drawOnPhone } from './drawOnPhone';

export interface DrawnChat extends Drawn {
  readonly screen: ChatBox;
  /** As its owner does: what isn't named stays as it was. */
  change(props: Partial<ChatBoxProps>): Promise<void>;
}

export const person = (name: string, more: Partial<Contact> = {}): Contact =>
  ({
    id: name,
    name,
    uri: `${name}@alpha.test`,
    uris: [`${name}@alpha.test`],
    tags: [],
    unread: [],
    ...more,
  }) as Contact;

/** Each a minute after the one before it; the odd ones are bob's. */
export const text = (number: number, more: Partial<ChatMessage> = {}): ChatMessage => ({
  _id: `m${number}`,
  key: `m${number}`,
  text: `Text ${number}`,
  createdAt: new Date(2026, 2, 5, 12, number),
  direction: number % 2 ? 'incoming' : 'outgoing',
  user: {},
  contentType: 'text/plain',
  metadata: {},
  ...more,
});

const nothing = (): void => undefined;
const done = async (): Promise<void> => undefined;

/** Somebody writes with bob, and nothing else happens. */
const quiet = {
  orientation: 'portrait',
  isLandscape: false,
  isTablet: false,
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
  appBarHeight: 60,
  fontScale: 1,
  dark: false,
  appState: 'active',
  fullScreen: false,
  signInAnew: null,
  setFullScreen: nothing,

  selectedContact: person('bob'),
  contactMessages: [],
  messagesMetadata: {},
  messagesMetadataById: new Map(),
  messagesMetadataByOriginalId: new Map(),
  transferProgress: {},
  totalMessageExceeded: true,
  messageZoomFactor: '1',
  isStrangersChat: false,
  isFilterCut: false,
  quotedMessages: [],
  pinned: false,
  searchMessages: false,
  inviteContacts: false,
  isTyping: false,
  chatScrollTrigger: 0,
  keys: { public: 'public', private: 'private' },
  account: null,
  myDisplayName: 'Alice',
  call: null,
  defaultDomain: 'alpha.test',
  pstnRules: {},

  lookupContact: () => null,
  getMessages: async () => [],
  getContactDateIndex: async () => [],
  loadEarlierMessages: done,
  confirmRead: done,
  sendMessage: async () => true,
  reSendMessage: done,
  deleteMessage: done,
  deleteFiles: done,
  canSend: () => true,
  pinMessage: done,
  unpinMessage: done,
  forwardMessagesFunc: nothing,
  postSystemNotification: nothing,
  setChatReactionMode: nothing,

  downloadFile: done,
  autoDownloadFile: nothing,
  uploadFile: done,
  decryptFunc: done,
  updateFileTransferMetadata: done,
  file2ChatMessage: async () => null,
  openLogAttachment: async () => undefined,
  requestCameraPermission: async () => true,
  requestStoragePermission: async () => true,

  targetUri: '',
  chat: true,
  messagesCategoryFilter: null,
  orderBy: 'timestamp',
  sortOrder: 'desc',
  searchString: '',
  clearMessageSearch: nothing,
  toggleSearchMessages: nothing,
  clearMessageCategoryFilter: nothing,
  markAudioMessageDisplayedFunc: nothing,

  isAudioRecording: false,
  audioArmed: false,
  recordingFile: null,
  playRecording: false,
  canRecordAudio: true,
  recordAudio: nothing,
  sendAudioFile: nothing,
  stopAudioPlayerFunc: nothing,

  locationData: {},
  localOwnerCoordsByMid: {},
  activeRemoteSharesByUri: {},
  activeLocationShares: {},
  incomingLocationShareUris: {},
  shareRows: [],
  promptMeetingRequest: done,
  rejectMeetingRequest: done,
  isMeetingRequestAcceptable: () => false,
  pauseLocationShare: () => true,
  resumeLocationShare: () => true,
  getLocationShareState: () => 'stopped',
  meetMeAt: done,
  openCallTrace: done,
  openQosSummary: done,
  contactStartShare: nothing,
  contactStopShare: nothing,
} satisfies Omit<ChatBoxProps, 'drafts'> as Omit<ChatBoxProps, 'drafts'>;

/** The chat screen alone: a test hands it the properties that it is about. */
export async function drawChat(given: Partial<ChatBoxProps> = {}): Promise<DrawnChat> {
  const ref = createRef<ChatBox>();
  let props: ChatBoxProps = { ...quiet, drafts: new Map(), ...given };
  const drawn = await drawOnPhone(<ChatOfContact {...props} ref={ref} />);
  return {
    ...drawn,
    get screen() {
      return ref.current!;
    },
    change(changed) {
      props = { ...props, ...changed };
      return drawn.draw(<ChatOfContact {...props} ref={ref} />);
    },
  };
}
