import type { CallSurroundings } from '../src/screens/call/CallScreenProps';

const nothing = (): void => undefined;

/** What the root gives to the screens of a call, on an upright phone in a quiet place. */
export const callSurroundings: CallSurroundings = {
  callUUID: 'one',
  recordsCalls: false,
  recordingAnswers: new Map(),
  saveCallRecording: async () => undefined,
  audioInputs: [],
  callContact: null,
  callState: null,
  systemMessage: null,
  pushAcceptInProgress: false,
  muted: false,
  toggleMute: nothing,
  callKeepSendDtmf: nothing,
  availableAudioDevices: [],
  selectedAudioDevice: null,
  selectAudioDevice: nothing,
  videoMuted: false,
  saveVideoCallPrefs: nothing,
  enableFullScreen: nothing,
  disableFullScreen: nothing,
  accountId: 'alice@alpha.test',
  defaultConferenceDomain: 'conference.alpha.test',
  selectedContacts: [],
  sendMessage: async () => true,
  escalateToConference: nothing,
  finishInvite: nothing,
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
  isLandscape: false,
  isTablet: false,
  isFolded: false,
  goBackFunc: nothing,
  showLogs: nothing,
};
