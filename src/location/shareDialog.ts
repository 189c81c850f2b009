import { showThemedAlert } from '../core/ui/themedAlert';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { type Coordinates, validCoordinates } from '../foundation/mapLinks';
import { phone } from '../platform/phone';
import { getCurrentCoordinates } from './fixes';
import { locationMessage } from './locationMessage';
import type { LocationFix } from './payload';
import { ensureLocationPermission, tellPermissionRequired, tellPermissionRequiredOnce } from './permission';
import { sharing } from './sharing';
import { resolveShortLocationUrl } from './shortMapLinks';
import { closedShareDialog, type LiveTypes, type ShareDialog, type ShareKind } from './state';

const RECENT_MS = 60_000;
const SINGLE_POSITION_LASTS_MS = 24 * 60 * 60 * 1000;

/** What the user has chosen in the dialog. */
export interface ShareChoice {
  kind: ShareKind | 'once';
  durationMs: number;
  /** "2 hours", as notes say it. */
  periodLabel: string;
  /** Nobody sees the user within this distance of where they set off. */
  excludeOriginRadiusMeters: number;
  /** The user has moved the pin there. */
  manualOrigin?: Coordinates | null;
}

/** From opening the dialog to the first position. */
export const shareDialogFlow = sharing({
  _changeDialog(change: Partial<ShareDialog>): void {
    this.host.setState(({ shareDialog }) => ({ shareDialog: { ...shareDialog, ...change } }));
  },

  /** Without an address, for the open chat. */
  showShareLocationModal(uri: string | null = null, liveTypes?: LiveTypes): void {
    const address = uri ?? this.host.state.selectedContact?.uri ?? null;
    this._openDialog({ uri: address, ...(liveTypes && { liveTypes }) });
  },

  /** It shows at once, and offers its choices when the app may know where the user is. */
  _openDialog(about: Partial<ShareDialog>): void {
    const { uri = null } = about;
    const liveTypes = uri ? this.getStartableLiveTypes(uri) : closedShareDialog.liveTypes;
    const { disclaimerSuppressed } = this.host.state.shareDialog;
    this.dialogsOpened += 1;
    this.host.setState({
      shareDialog: { ...closedShareDialog, disclaimerSuppressed, liveTypes, ...about, show: true },
    });
    void this._hydrateDisclaimerSuppression();
    void this._runShareModalGates(this.dialogsOpened);
  },

  async _runShareModalGates(dialog: number): Promise<void> {
    const isOpen = (): boolean => this.host.state.shareDialog.show && this.dialogsOpened === dialog;
    const isAgreed = await this._ensureLocationDisclosureAcknowledged();
    if (!isOpen()) return;
    const isAllowed = isAgreed && (await ensureLocationPermission());
    if (!isOpen()) return;
    if (!isAllowed) {
      this.hideShareLocationModal();
      if (isAgreed) tellPermissionRequired();
      return;
    }
    const permissionLevel = await this.getLocationPermissionStatus();
    if (!isOpen()) return;
    this._changeDialog({ permissionLevel });
    this._fetchPreviewLocation();
  },

  hideShareLocationModal(): void {
    const { disclaimerSuppressed } = this.host.state.shareDialog;
    this.host.setState({ shareDialog: { ...closedShareDialog, disclaimerSuppressed } });
  },

  /** Looks where the user is, for the dialog's map and for the first position. */
  _fetchPreviewLocation(): void {
    const dialog = this.dialogsOpened;
    getCurrentCoordinates().then(
      ({ accuracy, latitude, longitude, timestamp }) => {
        if (!this.host.state.shareDialog.show || this.dialogsOpened !== dialog) return;
        const acquiredAt = typeof timestamp === 'number' ? timestamp : Date.now();
        const userLocation = { latitude, longitude, acquiredAt, ...(typeof accuracy === 'number' && { accuracy }) };
        this._changeDialog({ userLocation });
      },
      (error: Error) => timestampedLog('[location] preview:', error.message),
    );
  },

  _freshPreviewFix(): LocationFix | null {
    const { userLocation } = this.host.state.shareDialog;
    if (!userLocation || Date.now() - userLocation.acquiredAt > RECENT_MS) return null;
    const { acquiredAt, ...fix } = userLocation;
    return { ...fix, timestamp: acquiredAt };
  },

  /** Done once the first position has left, or can't be found: until then the dialog shows that it works. */
  async onShareLocationConfirmed(choice: ShareChoice): Promise<void> {
    const { destinationUrl, uri, ...dialog } = this.host.state.shareDialog;
    if (!uri) return;
    const { durationMs, excludeOriginRadiusMeters, kind, manualOrigin, periodLabel } = choice;
    const origin = manualOrigin ? validCoordinates(manualOrigin.latitude, manualOrigin.longitude) : null;
    const destination = dialog.destination ?? (destinationUrl ? await resolveShortLocationUrl(destinationUrl) : null);
    if (!this.owned.lasts) return;
    if (destinationUrl && !destination) {
      showThemedAlert(
        "Couldn't read the map link",
        "The shared link couldn't be expanded into coordinates. Open it in Maps and re-share the resulting full link.",
      );
    } else if (kind === 'meetingRequest' || destination) {
      await this.host.sendMeetingRequest(uri, { durationMs, periodLabel, excludeOriginRadiusMeters, destination });
    } else if (kind === 'once') {
      await this.shareLocationOnce(uri, { originOverride: origin });
    } else {
      const started = await this.startLocationSharing(uri, durationMs, periodLabel, { kind, originOverride: origin });
      await started?.firstFix;
    }
  },

  /** One position, and nothing more. */
  async shareLocationOnce(
    uri: string,
    { inReplyTo, originOverride }: { inReplyTo?: string; originOverride?: Coordinates | null } = {},
  ): Promise<void> {
    if (!uri || !(await this._ensureLocationDisclosureAcknowledged())) return;
    const isAllowed = await ensureLocationPermission();
    if (!this.owned.lasts) return; // who is signed in now must not tell where this user is
    if (!isAllowed) return tellPermissionRequiredOnce();
    const value = await this._findOnce(uri, originOverride ?? null);
    if (!value) return;
    const perm = await this.getLocationPermissionStatus();
    if (!this.owned.lasts) return;
    const id = phone.crypto.uuid();
    const message = locationMessage(id, {
      action: 'location',
      messageId: id,
      value,
      one_shot: true,
      expires: new Date(Date.now() + SINGLE_POSITION_LASTS_MS).toISOString(),
      timestamp: new Date(),
      perm,
      ...(inReplyTo && { requestId: inReplyTo }),
    });
    await this.host.sendMessage(uri, message, LOCATION);
  },

  async _findOnce(uri: string, chosen: Coordinates | null): Promise<LocationFix | null> {
    const known = chosen ? { ...chosen, timestamp: Date.now() } : this._freshPreviewFix();
    if (known) return known;
    const note = phone.crypto.uuid();
    void this.host.renderSystemMessage(uri, '📍 Location will be shared as soon as it is acquired…', 'outgoing', {
      id: note,
    });
    try {
      return await getCurrentCoordinates();
    } catch (error) {
      timestampedLog('[location] no position to share with', uri, (error as Error).message);
      if (!this.owned.lasts) return null;
      showThemedAlert(
        'Location unavailable',
        'Your position could not be found, so nothing was shared. Please try again.',
      );
      return null;
    } finally {
      this.host._removeContactMessage(note);
    }
  },

  /** Asks the contact where they are. */
  requestPeerLocation(uri: string): void {
    if (uri) void this.host.sendLocationRequest(uri);
  },

  async _hydrateDisclaimerSuppression(): Promise<void> {
    const { accountId } = this.host.state;
    const kept = await this.host._readAppStateNamespace(accountId, 'location');
    this._changeDialog({ disclaimerSuppressed: kept['disclaimerSuppressed'] === true });
  },

  /** For the dialog of meetings too. */
  async _suppressShareLocationDisclaimer(isSuppressed = true): Promise<void> {
    this._changeDialog({ disclaimerSuppressed: isSuppressed });
    await this.handshakes.remember({ disclaimerSuppressed: isSuppressed });
  },

  /** The user has taken back what they had agreed to. */
  async _clearShareLocationDisclaimerSuppression(): Promise<void> {
    await this._suppressShareLocationDisclaimer(false);
  },
});
