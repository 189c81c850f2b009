import { locationDisclaimer } from '../core/ui/disclaimers';
import { showThemedAlert } from '../core/ui/themedAlert';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { LocationPermissionLevel } from './payload';
import {
  askWithoutBackground,
  ensureLocationPermission,
  followInBackground,
  isSufficient,
  openLocationSettings,
  readLocationPermission,
  tellThatShareWaits,
} from './permission';
import { sharing } from './sharing';

/** A share that may not begin yet. */
export interface ParkedStart {
  uri: string;
  /** Milliseconds since 1970; null for a share whose time runs only once it has begun. */
  expiresAt: number | null;
  start(): Promise<unknown>;
  /** Nothing comes of it. */
  givenUp(): void;
}

/** What must be agreed before the user's place leaves the phone. */
export const permissionGates = sharing({
  async getLocationPermissionStatus(): Promise<LocationPermissionLevel> {
    const level = await readLocationPermission();
    this._lastPermState = level;
    if (this.host.state.shareDialog.permissionLevel !== null) this._changeDialog({ permissionLevel: level });
    return level;
  },

  /** Android wants to know first what becomes of the position. Asked several times at once, the user answers once. */
  async _ensureLocationDisclosureAcknowledged(): Promise<boolean> {
    if (phone.device.os !== 'android' || locationDisclaimer.readAcknowledged()) return true;
    this.disclosure ??= this._askForDisclosure();
    return this.disclosure.answer;
  },

  _askForDisclosure(): { answer: Promise<boolean>; give(isAgreed: boolean): void } {
    let give: (isAgreed: boolean) => void = () => undefined;
    const answer = new Promise<boolean>((answered) => {
      give = (isAgreed) => {
        this.disclosure = null;
        this.host.setState({ locationDisclosurePending: null });
        timestampedLog('[location] disclosure', isAgreed ? 'accepted' : 'declined');
        answered(isAgreed);
      };
    });
    const onContinue = (): void => void locationDisclaimer.setAcknowledged().then(() => give(true));
    this.host.setState({ locationDisclosurePending: { onContinue, onCancel: () => give(false) } });
    return { answer, give };
  },

  /**
   * Whether a share may begin. One that waits for the permission begins by itself later; when that happens, it doesn't
   * wait a second time.
   */
  async _passPermission(parked: ParkedStart, mayWait: boolean): Promise<'open' | 'refused' | 'waiting'> {
    const wait = (): 'refused' | 'waiting' => {
      if (!mayWait) return 'refused';
      this._park(parked);
      return 'waiting';
    };
    const level = await this.getLocationPermissionStatus();
    if (level === 'unavailable') {
      showThemedAlert('Location unavailable', 'Location services are not available on this device.');
      return 'refused';
    }
    if (level === 'whenInUse' || level === 'foregroundOnly') {
      const answer = await askWithoutBackground();
      if (answer === 'settings') openLocationSettings();
      if (answer !== 'start') return answer === 'settings' ? wait() : 'refused';
    } else if (level === 'blocked' || (level === 'undetermined' && !(await ensureLocationPermission()))) {
      const outcome = wait();
      tellThatShareWaits(level, () => this._cancelPendingPermissionShare(parked.uri));
      return outcome;
    }
    if (phone.device.os === 'ios') followInBackground();
    return 'open';
  },

  _park(parked: ParkedStart): void {
    this._cancelPendingPermissionShare(parked.uri);
    this._pendingPermissionShares.set(parked.uri, parked);
    timestampedLog('[location] the share with', parked.uri, 'waits for the permission');
  },

  _cancelPendingPermissionShare(uri: string): void {
    const parked = this._pendingPermissionShares.get(uri);
    if (!parked) return;
    this._pendingPermissionShares.delete(uri);
    timestampedLog('[location] the share with', uri, 'waits no longer');
    parked.givenUp();
  },

  /** The user may come from the phone's settings. */
  async _drainPendingPermissionShares(): Promise<void> {
    if (this._pendingPermissionShares.size === 0 || !isSufficient(await readLocationPermission())) return;
    for (const [uri, parked] of this._pendingPermissionShares) {
      if (this._pendingPermissionShares.get(uri) !== parked) continue;
      if (parked.expiresAt !== null && parked.expiresAt <= Date.now()) {
        this._cancelPendingPermissionShare(uri);
        continue;
      }
      this._pendingPermissionShares.delete(uri);
      await parked.start();
    }
  },
});
