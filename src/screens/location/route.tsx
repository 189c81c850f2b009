import type { ReactNode } from 'react';
import type { Contact } from '../../contacts/contact';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { shownName } from '../../core/shownValues';
import { LocationRequestModal } from './LocationRequestModal';
import { MeetingRequestModal } from './MeetingRequestModal';
import { type RememberedShare, ShareLocationModal } from './ShareLocationModal';

const isCaregiver = (contact: Contact | null): boolean =>
  Boolean(contact?.localProperties?.caregiver) || (contact?.tags.includes('caregiver') ?? false);

const isSameAddress = (one: string, other: string): boolean => one.trim().toLowerCase() === other.trim().toLowerCase();

/** Null where the contact is only known by its address. A stranger may call themselves "Mum": their address says more. */
function nameOf(root: Nuvra, uri: string | null): string | null {
  const contact = uri ? root.lookupContact(uri) : null;
  const name = contact?.name.trim();
  if (!name || name === uri) return null;
  return contact?.localProperties?.isStranger ? `${name} (${uri})` : name;
}

/** About the user's place. They open from menus, from a chat and from a call, and when somebody asks. */
export const locationDialogs = operations({
  _drawLocationDialogs(): ReactNode {
    const { accountSetting, locationRequestModal, meetingRequestModal } = this.state;
    const settings = {
      myDisplayName: shownName(this.state),
      defaultPrivacyRadiusMeters: Number(accountSetting['location']?.['privacyRadiusMeters']) || 0,
      onPersistPrivacyRadius: (meters: number) => void this.setAccountSetting('location.privacyRadiusMeters', meters),
      onSuppressDisclaimer: () => void this._suppressMeetingDisclaimer(),
    };
    const { fromUri, requestId } = meetingRequestModal;
    const asked = { fromUri: locationRequestModal.fromUri ?? '', requestId: locationRequestModal.requestId ?? '' };
    return (
      <>
        {drawShareDialog(this, settings)}
        <MeetingRequestModal
          {...meetingRequestModal}
          {...settings}
          fromName={nameOf(this, fromUri)}
          close={this._closeMeetingRequestModal}
          onAccept={(answer) =>
            void this._acceptMeetingRequest({ fromUri: fromUri ?? '', requestId: requestId ?? '', ...answer })
          }
          onDecline={() => void this._rejectMeetingRequest({ fromUri: fromUri ?? '', requestId: requestId ?? '' })}
        />
        <LocationRequestModal
          {...locationRequestModal}
          fromName={nameOf(this, locationRequestModal.fromUri)}
          close={this._closeLocationRequestModal}
          onAccept={(answer) => void this._acceptLocationRequest(asked, answer)}
          onDecline={() => this._declineLocationRequest(asked)}
        />
      </>
    );
  },
});

function drawShareDialog(
  root: Nuvra,
  settings: {
    myDisplayName: string;
    defaultPrivacyRadiusMeters: number;
    onPersistPrivacyRadius(meters: number): void;
    onSuppressDisclaimer(): void;
  },
): ReactNode {
  const { accountId, shareDialog, shareRows } = root.state;
  const { _fetchPreviewLocation, hideShareLocationModal, onShareLocationConfirmed, stopLocationSharing } =
    root._locationEngine;
  const { destination, destinationStatus, destinationUrl, uri, ...dialog } = shareDialog;
  const contact = uri ? root.lookupContact(uri) : null;
  const running = shareRows.filter((row) => row.uri === uri);
  const stop = (): void => {
    hideShareLocationModal();
    for (const row of running) stopLocationSharing(row.uri, { sessionId: row.sessionId, meet: row.type === 'meet' });
  };
  return (
    <ShareLocationModal
      {...dialog}
      {...settings}
      uri={uri}
      displayName={nameOf(root, uri)}
      isCaregiver={isCaregiver(contact)}
      selfShare={uri !== null && isSameAddress(uri, accountId)}
      lastShareOption={contact?.localProperties?.shareLocationPrefs ?? null}
      meetMode={destination !== null || destinationUrl !== null}
      meetDestination={destination}
      meetDestinationStatus={destinationStatus}
      close={hideShareLocationModal}
      stop={running.length > 0 ? stop : null}
      onConfirm={onShareLocationConfirmed}
      onLocate={_fetchPreviewLocation}
      onRefreshPermissionLevel={() => void refreshShareLevel(root)}
      onPersistShareOption={(option: RememberedShare) => void (uri && root.saveShareLocationPrefs(uri, option))}
    />
  );
}

/** The user comes back, perhaps from the phone's settings. Nobody asks before they have agreed to be located. */
async function refreshShareLevel(root: Nuvra): Promise<void> {
  if (root.state.shareDialog.permissionLevel === null) return;
  const permissionLevel = await root._locationEngine.getLocationPermissionStatus();
  root.setState(({ shareDialog }) =>
    shareDialog.permissionLevel === null ? null : { shareDialog: { ...shareDialog, permissionLevel } },
  );
}
