import { operations } from '../core/operations';
import { isConferenceCall } from '../calls/callKinds';

/** The home screen has to be there first. */
const PICK_AFTER_MS = 100;

/** The home screen as a list of people to call into the room. */
export const invitePicker = operations({
  inviteToConference(): void {
    console.log('Invite contacts to conference...');
    this.changeRoute('/ready', 'back to home');
    this._session.after(PICK_AFTER_MS, () => {
      this.exitContactSelectMode();
      this.setState({ inviteContacts: true });
      this.loadPhoneAddressBook().catch((error: unknown) => {
        console.log('inviteToConference loadPhoneAddressBook failed', (error as Error).message);
      });
    });
  },

  /** Only whoever presses "Invite" invites: people who were picked for something else are never called. */
  async invitePickedContacts(): Promise<void> {
    const { currentCall, selectedContacts } = this.state;
    const visit = this._visit;
    if (!currentCall || !isConferenceCall(currentCall) || !visit) return this.goBackToCall();
    // Who may not call telephones yet keeps the picks, and decides.
    if (await visit.invitees.invite(selectedContacts)) this.finishInviteToConference();
  },
});
