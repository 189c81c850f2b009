import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { timestampedLog } from '../foundation/log';
import type { LocationLink } from '../foundation/mapLinks';
import { LocationSharingManager } from './LocationSharingManager';
import type { LocationSimulator } from './LocationSimulator';
import type { ShareState } from './stopShare';

type BubbleFacts = ChatMessage['metadata'];

/** What the screens ask for beside the engine. */
export const locationServices = operations({
  /** Another one for each sign-in: whoever asks before it gets one that runs nothing. */
  get _locationEngine(): LocationSharingManager {
    if (this._locationRun?.owned.lasts) return this._locationRun;
    const engine = new LocationSharingManager(this);
    this._session.add(() => engine.end());
    if (engine.owned.lasts) this._locationRun = engine;
    return engine;
  },

  get _simulator(): LocationSimulator {
    return this._locationEngine.sim;
  },

  /** Of whom requests and shares are remembered. Nothing that happens meanwhile is lost. */
  async _hydrateMeetingHandshakeState(account: string): Promise<void> {
    await this._locationEngine.load(account);
    this._hideFromBlocked();
  },

  /** Whoever was blocked, here or on another device, sees no further. */
  _hideFromBlocked(): void {
    const { _stopEntry, shares } = this._locationEngine;
    for (const entry of shares.all()) if (this.isBlockedUri(entry.uri)) _stopEntry(entry, 'user');
  },

  pauseLocationShare(uri: string, shareId: string): boolean {
    const isPaused = this._locationEngine.pauseLocationSharing(uri, shareId);
    if (isPaused) void this.renderSystemMessage(uri, '⏸ Live location sharing paused');
    return isPaused;
  },

  /** One that this phone has lost begins anew, for the time that is left to it. */
  resumeLocationShare(uri: string, shareId: string, about: BubbleFacts): boolean {
    const isResumed = this._locationEngine.resumeLocationSharing(uri, shareId) || shareAgain(this, uri, shareId, about);
    if (isResumed) void this.renderSystemMessage(uri, '▶️ Live location sharing resumed');
    return isResumed;
  },

  /** What can begin anew counts as paused. */
  getLocationShareState(uri: string, shareId: string, about: BubbleFacts): ShareState {
    const state = this._locationEngine.getLocationShareState(uri, shareId);
    return state === 'stopped' && timeLeftTo(this, shareId, about) > 0 ? 'paused' : state;
  },

  /** A place that the contact has sent: opens the share dialog to meet there. */
  async meetMeAt(uri: string, link: LocationLink): Promise<void> {
    await this._locationEngine.meetMeAt(uri, link);
  },

  /** The user has taken back what they had agreed to: the dialogs explain it once more. */
  _askAboutPlacesAgain(): void {
    void this._locationEngine._clearShareLocationDisclaimerSuppression();
  },

  async _suppressMeetingDisclaimer(): Promise<void> {
    await this._locationEngine._suppressShareLocationDisclaimer();
  },

  /** The dialog offers it first the next time. */
  async saveShareLocationPrefs(
    uri: string,
    choice: { mode: 'once' | 'untilStopped' | 'untilReturn'; selectedInterval: number },
  ): Promise<void> {
    const contact = this.lookupContact(uri, true, true);
    if (!contact) return;
    await this.changeContact(
      contact.id,
      ({ localProperties }) => ({ localProperties: { ...localProperties, shareLocationPrefs: choice } }),
      'shareLocationPrefs',
    );
    timestampedLog('[share-prefs] saved for', uri, choice.mode);
  },

  /** The user deletes it. Later positions don't bring it back. */
  _endShareOfBubble(id: string): void {
    const { handshakes, stopSharesUnder } = this._locationEngine;
    handshakes._deletedLocationBubbleIds.add(id);
    handshakes.save();
    stopSharesUnder([id]);
  },

  /** Where something is shared already, the bar's own entry would end it. */
  shareLocationFromCall(): void {
    this.navigationBarRef.current?.handleMenu('pinLocation');
  },

  requestLocationFromCall(): void {
    this.navigationBarRef.current?.handleMenu('requestLocation');
  },
});

function shareAgain(root: Nuvra, uri: string, shareId: string, about: BubbleFacts): boolean {
  const timeLeft = timeLeftTo(root, shareId, about);
  if (!(timeLeft > 0)) return false;
  void root._locationEngine.startLocationSharing(uri, timeLeft, 'remaining time', {
    kind: about.meeting_request ? 'meetingRequest' : 'fixed',
    resumeOriginLocationId: shareId,
    meetingSessionId: shareId,
  });
  return true;
}

/**
 * In milliseconds, for a share that this phone has lost. What another device of the user has shared isn't where this one is,
 * and where the user hid is lost as well: whoever was invited may have hidden without a word.
 */
function timeLeftTo({ deviceId, state }: Nuvra, shareId: string, { expires, one_shot }: BubbleFacts): number {
  const track = Object.hasOwn(state.locationData, shareId) ? state.locationData[shareId]! : [];
  const own = track.filter(({ author }) => author === state.accountId);
  const mayGoOn = own.every(
    (record) => record.deviceId === deviceId && !record.privacyDeferred && !record.ended && record.role !== 'invited',
  );
  if (one_shot || own.length === 0 || !mayGoOn) return 0;
  return new Date((expires ?? Number.NaN) as number | string).getTime() - Date.now();
}
