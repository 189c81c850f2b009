import type { Contact } from '../../contacts/contact';
import type { ShareKind } from '../../location/state';
import { ownShareWith, runningShares } from './locationFacts';
import type { NavigationBar } from './NavigationBar';
import type { BarLocation } from './route';

type Act = (bar: NavigationBar) => void;

const walks: Record<ShareKind, (simulator: BarLocation['simulator'], uri: string) => Promise<void>> = {
  fixed: (simulator, uri) => simulator.startRandomWalk(uri),
  untilIReturn: (simulator, uri) => simulator.startUntilReturn(uri),
  meetingRequest: (simulator, uri) => simulator.start(uri),
  meetingAccept: (simulator, uri) => simulator.start(uri),
};

/** Pauses or resumes what this phone runs with the open contact. */
const withOwnShare =
  (act: (engine: BarLocation['locationEngine'], uri: string, session: string) => unknown): Act =>
  ({ props: { locationEngine, selectedContact, shareRows } }) => {
    const row = selectedContact && ownShareWith(selectedContact.uri, shareRows);
    if (row) act(locationEngine, row.uri, row.sessionId);
  };

/** Without a contact, of everybody. */
function showSessions(bar: NavigationBar, contact: Contact | null): void {
  bar.props.locationEngine._dumpActiveShareSessions();
  bar.showActiveShares(contact?.uri ?? null);
}

/** What the entries on places do. */
export const locationActions = {
  shareLocation({ props: { locationEngine, selectedContact, shareRows } }) {
    const uri = selectedContact?.uri;
    if (uri && shareRows.some((row) => row.uri === uri)) locationEngine.stopLocationSharing(uri, { reason: 'user' });
    else locationEngine.showShareLocationModal();
  },
  pauseLocation: withOwnShare((engine, uri, session) => engine.pauseLocationSharing(uri, session)),
  resumeLocation: withOwnShare((engine, uri, session) => engine.resumeLocationSharing(uri, session)),
  requestLocation(bar) {
    if (bar.props.selectedContact) bar.turn('showRequestLocationModal', true);
  },
  /** Once both sorts of a share run, there is nothing more to start. */
  pinLocation(bar) {
    const { locationEngine, selectedContact } = bar.props;
    if (!selectedContact) return locationEngine.showShareLocationModal();
    const { meet, share } = locationEngine.getStartableLiveTypes(selectedContact.uri);
    if (meet && share) showSessions(bar, selectedContact);
    else locationEngine.showShareLocationModal(selectedContact.uri);
  },
  locationSessions: (bar) => showSessions(bar, bar.props.selectedContact),
  simulateToggle({ props: { shareRows, simulator } }) {
    if (shareRows.some(({ isSimulated }) => isSimulated)) return simulator.stopAll();
    for (const { kind, uri } of runningShares(shareRows)) void walks[kind](simulator, uri);
  },
} satisfies Record<string, Act>;
