/*
 * Mounts the contact, conference, auto dialer and preferences forms, and feeds them from the bar's
 * props and from the flags in its state. Forms that cannot do without a contact are mounted only
 * while one is selected; the others stay mounted and are hidden by their show flag. Closing a form
 * turns its flag off, except for the contact editor, which has more than a flag to reset and so
 * closes through the bar's own method.
 */
import type { ReactElement } from 'react';
import { AutoDialerModal } from '../../calls/AutoDialerModal';
import { EditConferenceModal } from '../../conference/EditConferenceModal';
import { ShareConferenceLinkModal } from '../../conference/ShareConferenceLinkModal';
import { userPart } from '../../foundation/addressParts';
import { PreferencesModal } from '../../preferences/PreferencesModal';
import { DoNotDisturbModal } from '../../push/DoNotDisturbModal';
import { AddContactModal } from '../contacts/AddContactModal';
import { EditContactModal } from '../contacts/EditContactModal';
import { isOwnAddress } from './menuFacts';
import type { NavigationBar } from './NavigationBar';

/** The forms for contacts, for the user's own account and for the preferences. */
export function ContactDialogs({ bar }: { bar: NavigationBar }): ReactElement {
  // turn can be taken off the bar because it is an arrow function held in a field and keeps its
  // this. An ordinary method would lose it here.
  const { props, state, turn } = bar;
  const { accountId } = props;
  // A contact named for editing goes before the open one. If both are null, the editor is about
  // the user's own account.
  const edited = state.editTarget ?? props.selectedContact;
  // True without a contact, and also for a contact that carries the user's own address. Only then
  // may gaps be filled from the account: an own contact with an empty email shows the account's
  // email, while another person's empty email stays empty.
  const myself = !edited || isOwnAddress(edited.uri, accountId);
  // The user's own contact may know less of him than his account.
  const own = myself ? props : { displayName: '', organization: '', email: '' };
  // Where all props are spread into a form, the spread has to come first. The props carry the
  // user's own displayName, email and organization, and the attributes after the spread replace
  // them with those of the edited contact or the room. With the order reversed, the editor would
  // show the user's details for everybody.
  return (
    <>
      <AddContactModal
        show={state.showAddContactModal}
        close={() => turn('showAddContactModal', false)}
        saveContactByUser={props.saveContactByUser}
        defaultDomain={props.defaultDomain}
      />
      <EditContactModal
        {...props}
        show={state.showEditContactModal}
        close={bar.closeContactEditor}
        selectedContact={edited}
        myself={myself}
        uri={edited?.uri ?? accountId}
        displayName={edited?.name || own.displayName}
        organization={edited?.organization || own.organization}
        email={edited?.email || own.email}
        publicKey={state.showPublicKey ? props.publicKey : null}
        myPhoneNumber={props.myAccountPhoneNumber}
        setMyPhoneNumber={props.setMyAccountPhoneNumber}
        openPaymentInfoModal={props.openPaymentInfoModalCredit}
        openDeleteAccount={() => {
          // The two dialogs have separate flags, so opening the second does not close the first.
          // Without this call the editor would stay open along with the account deletion, which is
          // drawn by another component.
          bar.closeContactEditor();
          turn('showDeleteAccountModal', true);
        }}
      />
      <AutoDialerModal
        show={state.showAutoDialerModal}
        close={() => turn('showAutoDialerModal', false)}
        contact={props.selectedContact}
        last={props.autoDialer}
        startAutoDialer={props.startAutoDialer}
      />
      {props.selectedContact ? (
        <DoNotDisturbModal
          show={state.showDndModal}
          close={() => turn('showDndModal', false)}
          uri={props.selectedContact.uri}
          displayName={props.selectedContact.name}
          selectedContact={props.selectedContact}
          saveContactByUser={props.saveContactByUser}
          refreshAddressBook={props.refreshAddressBook}
        />
      ) : null}
      {props.selectedContact ? (
        <EditConferenceModal
          {...props}
          show={state.showEditConferenceModal}
          close={() => turn('showEditConferenceModal', false)}
          selectedContact={props.selectedContact}
          room={userPart(props.selectedContact.uri)}
          displayName={props.selectedContact.name}
          invitedParties={props.selectedContact.participants}
        />
      ) : null}
      {props.selectedContact ? (
        <ShareConferenceLinkModal
          {...props.linkSettings()}
          show={state.showConferenceLinkModal}
          close={() => turn('showConferenceLinkModal', false)}
          conferenceRoom={userPart(props.selectedContact.uri)}
        />
      ) : null}
      <PreferencesModal
        {...props}
        show={state.showPreferencesModal}
        close={() => turn('showPreferencesModal', false)}
      />
    </>
  );
}
