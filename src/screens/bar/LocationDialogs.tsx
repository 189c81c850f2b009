/*
 * Connects two location dialogs to the location engine: the list of running shares, and the
 * question that comes before a request for somebody's position. The rows shown come from the
 * props, while decisions after a stop ask the engine itself. The bar's state holds both show flags
 * and the address that the list may be narrowed to.
 */
import type { ReactElement } from 'react';
import { ConfirmActionModal } from '../../core/ui/ConfirmActionModal';
import type { ActiveShareRow } from '../../location/state';
import { ActiveLocationSharesModal } from '../location/ActiveLocationSharesModal';
import type { NavigationBar } from './NavigationBar';

/** What runs, and the question before somebody is asked where they are. */
export function LocationDialogs({ bar }: { bar: NavigationBar }): ReactElement {
  const { closeActiveShares, props, state, turn } = bar;
  const { locationEngine, selectedContact } = props;
  const { activeSharesFilterUri: filterUri } = state;
  const stop = ({ sessionId, type, uri }: ActiveShareRow): void =>
    locationEngine.stopLocationSharing(uri, { sessionId, meet: type === 'meet' });
  const stopOne = (row: ActiveShareRow): void => {
    stop(row);
    // Asked of the engine after the stop, since props.shareRows still holds the rows of the last
    // render.
    const isRunning = locationEngine.getActiveSharesRowsForModal().some(({ uri }) => uri === filterUri);
    // A list narrowed to one address closes with that address's last row: of two rows, the first
    // stop leaves the dialog open and the second closes it. The list of everybody's shares is not
    // closed here.
    if (filterUri && !isRunning) closeActiveShares();
  };
  const closeQuestion = (): void => turn('showRequestLocationModal', false);
  const request = (): void => {
    closeQuestion();
    // The dialog is mounted even with no contact selected, so the contact has to be checked before
    // its address is read.
    if (selectedContact) locationEngine.requestPeerLocation(selectedContact.uri);
  };
  // A name made of blanks trims to an empty string, so the question then names the address
  // instead.
  return (
    <>
      <ActiveLocationSharesModal
        show={state.showActiveSharesModal}
        rows={props.shareRows}
        filterUri={filterUri}
        allContacts={props.allContacts}
        close={closeActiveShares}
        stopShare={stopOne}
        stopAll={() => locationEngine.getActiveSharesRowsForModal().forEach(stop)}
        pauseShare={({ sessionId, uri }) => void locationEngine.pauseLocationSharing(uri, sessionId)}
        resumeShare={({ sessionId, uri }) => void locationEngine.resumeLocationSharing(uri, sessionId)}
      />
      <ConfirmActionModal
        visible={state.showRequestLocationModal}
        title="Request location"
        message={`Ask ${selectedContact?.name.trim() || selectedContact?.uri} to share current location?`}
        actions={[
          { label: 'Request', onPress: request },
          { label: 'Cancel', cancel: true, onPress: closeQuestion },
        ]}
        onDismiss={closeQuestion}
      />
    </>
  );
}
