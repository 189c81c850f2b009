import { locationDisclaimer } from '../core/ui/disclaimers';
import { showThemedAlert } from '../core/ui/themedAlert';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { ShareEntry } from './ownShares';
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

  /** Whether the share may run now. A refusal ends it; after "Open Settings" it waits. */
  async _passGates(entry: ShareEntry): Promise<boolean> {
    entry.stage = 'asked';
    const isAgreed = entry.originLocationId !== null || (await this._ensureLocationDisclosureAcknowledged());
    const answer = isAgreed && entry.life.lasts ? await this._passPermission(entry) : 'no';
    if (answer === 'yes') entry.permState = await this.getLocationPermissionStatus();
    if (!entry.life.lasts) return false;
    if (entry.expiresAt <= Date.now()) {
      this._shareExpired(entry); // the phone has slept, and no timer has noticed
      return false;
    }
    if (answer === 'later') {
      timestampedLog('[location] the share with', entry.uri, 'waits for the permission');
      entry.stage = 'waiting';
      this._sharesChanged();
    } else if (answer !== 'yes') {
      this._stopEntry(entry, 'user');
    }
    return answer === 'yes';
  },

  /** "later": the user may change it in the phone's settings. */
  async _passPermission(entry: ShareEntry): Promise<'yes' | 'no' | 'later'> {
    const level = await this.getLocationPermissionStatus();
    if (!entry.life.lasts) return 'no';
    if (level === 'unavailable') {
      showThemedAlert('Location unavailable', 'Location services are not available on this device.');
      return 'no';
    }
    if (level === 'whenInUse' || level === 'foregroundOnly') {
      const answer = await askWithoutBackground();
      if (answer === 'settings') openLocationSettings();
      if (answer !== 'start') return answer === 'settings' ? 'later' : 'no';
    } else if (level === 'blocked' || (level === 'undetermined' && !(await ensureLocationPermission()))) {
      if (entry.life.lasts) tellThatShareWaits(level, () => this._stopEntry(entry, 'user'));
      return 'later';
    }
    if (phone.device.os === 'ios') followInBackground();
    return 'yes';
  },

  /** The user may come from the phone's settings. */
  async _takeUpWaitingShares(): Promise<void> {
    const waiting = (): ShareEntry[] => this.shares.all().filter(({ stage }) => stage === 'waiting');
    if (waiting().length === 0 || !isSufficient(await readLocationPermission())) return;
    for (const entry of waiting()) if (entry.stage === 'waiting' && entry.life.lasts) await entry.goOn();
  },
});
