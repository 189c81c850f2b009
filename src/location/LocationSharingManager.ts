import type { Nuvra } from '../core/Nuvra';
import { getAccountSetting } from '../core/ui/accountSettingsBridge';
import { addOperations, bindMethods, type Together } from '../foundation/assemble';
import { Belongings } from '../foundation/belongings';
import { Handshakes } from './Handshakes';
import { IncomingShares } from './IncomingShares';
import { LocationSimulator } from './LocationSimulator';
import { meetingRules } from './meetingRules';
import { meetingPoints } from './meetMeAt';
import type { PendingMeetingRequest } from './meetingRequests';
import type { PendingLocationRequest } from './locationRequests';
import { Meetings } from './Meetings';
import { OwnShares, type StandIn } from './ownShares';
import type { LocationPermissionLevel } from './payload';
import { permissionGates } from './permissionGates';
import { savedShares } from './savedShares';
import { shareDialogFlow } from './shareDialog';
import { shareRows } from './shareRows';
import { startingShares } from './startShare';
import type { RemoteShareMirror } from './state';
import { stoppingShares } from './stopShare';
import { positionTicks } from './ticks';
import type { Track } from './trackEnd';

export type { ShareState, StopOptions, StopReason } from './stopShare';
export type { ShareChoice } from './shareDialog';

/** What sharing places asks of the rest of the app. */
export type LocationHost = Pick<
  Nuvra,
  | 'state'
  | 'setState'
  | '_deleteForPeer'
  | 'deleteMessage'
  | 'displayAndroidMessageNotification'
  | 'ExecuteQuery'
  | 'hasStoredLocationStop'
  | 'renderSystemMessage'
  | 'saveSystemMessage'
  | 'sendLocalNotification'
  | 'sendLocationRequest'
  | 'sendMeetingRequest'
  | 'sendMessage'
  | '_endLocationTrack'
  | '_forceFlushAppState'
  | '_isStored'
  | '_readAppStateNamespace'
  | '_removeContactMessage'
  | '_setLocalOwnerCoordsForBubble'
  | '_tellMeetingNews'
  | '_wipeMeetingSession'
  | '_writeAppStateNamespace'
>;

const groups = [
  meetingPoints,
  meetingRules,
  permissionGates,
  positionTicks,
  savedShares,
  shareDialogFlow,
  shareRows,
  startingShares,
  stoppingShares,
] as const;

export interface LocationSharingManager extends Together<typeof groups> {}

/**
 * Everything that shares the user's place, for one sign-in. All of its operations may be handed out as they are.
 */
export class LocationSharingManager {
  /** Timers and watches: they end with the sign-in. */
  readonly owned = new Belongings();
  readonly shares = new OwnShares();
  readonly standIns: StandIn[] = [];
  readonly incoming = new IncomingShares(this.owned, () => this._incomingChanged());
  readonly handshakes: Handshakes;
  readonly meetings: Meetings;
  readonly sim: LocationSimulator;
  /** By session: what the user shares from other devices. */
  readonly _activeRemoteShares = new Map<string, RemoteShareMirror>();
  /** By session: the tracks that were asked about. */
  readonly tracks = new Map<string, Track>();
  /** Stopped from here: what another device sent just before that must not bring them back. */
  readonly stoppedSessions = new Set<string>();

  /** By address: received, and not answered yet. */
  readonly pendingMeetingRequests = new Map<string, PendingMeetingRequest>();
  readonly pendingLocationRequests = new Map<string, PendingLocationRequest>();
  /** The journal knows how they end, but has not told everything from before. */
  readonly endingMeetings = new Set<string>();
  /** Questions that wait until the open dialog has its answer. */
  readonly waitingDialogs = new Map<string, () => void>();
  /** The user has just declined one. */
  areDialogsResting = false;

  /** Signals on their way out. */
  readonly leaving = new Set<Promise<unknown>>();

  _lastPermState: LocationPermissionLevel | null = null;
  /** The user is being asked; whoever else needs the answer gets the same one. */
  disclosure: { answer: Promise<boolean>; give(isAgreed: boolean): void } | null = null;
  /** Counts the openings of the share dialog: what comes late for an earlier one is dropped. */
  dialogsOpened = 0;
  /** What was saved is known again. */
  isLoaded = false;
  hasResumed = false;
  private loading: Promise<void> | null = null;

  constructor(readonly host: LocationHost) {
    bindMethods(this, Object);
    this.handshakes = new Handshakes(host);
    this.meetings = new Meetings(this._meetingEvents(), this.owned);
    this.sim = new LocationSimulator(
      {
        isOn: () => this.isSimulatorOn,
        find: (uri) => this.shares.running().findLast((entry) => entry.uri === uri) ?? null,
        report: (entry, fix) => void this._report(entry, fix),
        changed: () => this._sharesChanged(),
      },
      this.owned,
    );
  }

  /** What the account has shared, asked and answered before. Several may ask at once: a share is taken up by one of them. */
  async load(account: string): Promise<void> {
    if (this.isLoaded || !account) return;
    this.loading ??= this.read(account).finally(() => (this.loading = null));
    await this.loading;
  }

  private async read(account: string): Promise<void> {
    await this.handshakes.load(account);
    await this._loadShares(account);
    await this._hydrateDisclaimerSuppression();
  }

  /** The sign-in is over. What still runs is only forgotten here: saved shares go on with the next start. */
  end(): void {
    this.owned.release();
    this.disclosure?.give(false);
  }

  /** Within this distance, people have met. */
  get proximityMeters(): number {
    const meters = getAccountSetting('location.proximityMeters');
    return typeof meters === 'number' && meters > 0 ? meters : 20;
  }

  get repeatMs(): number {
    const seconds = getAccountSetting('location.tickIntervalSec');
    return typeof seconds === 'number' && seconds > 0 ? seconds * 1000 : 60_000;
  }

  get isSimulatorOn(): boolean {
    return getAccountSetting('location.simulatorEnabled') === true;
  }
}
addOperations(LocationSharingManager, groups);
