import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { isPhoneNumber } from '../foundation/phoneNumbers';
import type { ConferenceCall } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { isConferenceCall } from '../calls/callKinds';
import type { OutgoingConferenceOptions } from '../calls/outgoingMedia';
import { followFeeds } from './roomFeeds';
import { invitedAddress } from './visit/invitedAddress';
import { RoomVisit } from './visit/RoomVisit';

const WAKE_WITHIN_MS = 1500;

const usual = { audio: true, video: true, participants: [] };

/** Every way into a room comes by here. */
export const startingRooms = operations({
  /** Permissions and media; the conference's screen joins once all is there. */
  async callKeepStartConference(given: string, options: Partial<OutgoingConferenceOptions> = usual): Promise<void> {
    if (!given) return;
    const room = given.includes('@') ? given : `${given}@${this.state.defaultConferenceDomain}`;
    if (this._isOnWayInto(room)) return comeBack(this, options.callUUID);
    const { accountId, defaultDomain } = this.state;
    const dialling = { rules: this.getEffectivePstnRules(), defaultDomain };
    const callUUID = options.callUUID ?? phone.crypto.uuid();
    const media: OutgoingConferenceOptions = { audio: true, video: true, ...options, callUUID };
    this._leaveOtherCalls('a conference begins', media);

    const participants = (options.participants ?? []).filter((address) => address !== accountId);
    const contact = contactOf(this, room, participants, media);
    this.outgoingMedia = media;
    this.setState(({ reconnectingCall, selectedContact: open }) => ({
      targetUri: room,
      outgoingCallUUID: callUUID,
      callContact: contact,
      selectedContact: media.acceptedInvite ? contact : open,
      participantsToInvite: [
        ...new Set(participants.map((one) => (isPhoneNumber(one) ? invitedAddress(one, dialling) : one))),
      ],
      terminatedReason: null,
      reconnectingCall: Boolean(media.reconnect) && reconnectingCall,
    }));
    if (media.muted) this.toggleMute(callUUID, true);
    if (media.acceptedInvite)
      timestampedLog('[call] accepted conference invite — showing chat of', room, 'while connecting');
    this.changeRoute('/conference', 'callKeepStartConference');
    this.backToForeground();
    this.resetGoToReadyTimer();
    if (!media.skipHistory) void this.addHistoryEntry(room, callUUID, 'outgoing');
    timestampedLog('Will start conference [call]', callUUID, 'to', room, 'with', participants);

    const isWanted = (): boolean => !this.unmounted && this.state.outgoingCallUUID === callUUID;
    const mayHear = await this.requestMicPermission('callKeepStartConference');
    if (!isWanted()) return;
    if (!mayHear) return this._leaveStart('mic_permission_denied');
    // Also for a conference without pictures: the camera can then be turned on without asking the others anew.
    const maySee = await this.requestCameraPermission();
    if (isWanted()) this.startCallWhenReady(room, { audio: media.audio, video: maySee, conference: true, callUUID });
  },

  startConference(room: string, { audio, video, callUUID }: OutgoingConferenceOptions): void {
    timestampedLog('New outgoing conference [call] to room', room, { audio, video });
    this.scheduleBackToForeground('startConference');
    this.setState({ targetUri: room });
    if (phone.device.os === 'ios') wakeApp(this);
    this._applyConferenceVideoCodec();
    void this.getLocalMedia({ audio, video }, '/conference', callUUID ?? null);
    const contact = this.lookupContact(room);
    if (contact && this._isOpenChat(room)) void this.getMessages(contact, { origin: 'startConference' });
  },

  /** The room is being joined. */
  outgoingConference(conference: ConferenceCall): void {
    this.setNativeInConferenceFlag(true);
    followFeeds(conference); // first of all who listen: the others draw screens while sound and pictures are fetched
    conference.on('stateChanged', this.callStateChanged);
    timestampedLog('[message] [zrtp] outgoingConference: ZRTP skipped (conference)', `call_id=${conference.id}`);
    visitRoom(this, conference);
    this.setState({ currentCall: conference });
    this.callKeeper?.startOutgoingCall(conference);
    this.updateLoading(null, 'outgoing_call');
  },

  /** The user sits there, or is about to. */
  _isOnWayInto(room: string): boolean {
    const { callOnScreen, outgoingMedia } = this;
    const isThere = (address: string): boolean => address.toLowerCase() === room.toLowerCase();
    if (callOnScreen?.kind === 'current')
      return isConferenceCall(callOnScreen.call) && isThere(callOnScreen.call.remoteIdentity.uri);
    return callOnScreen?.kind === 'starting' && outgoingMedia !== null && isThere(this.state.targetUri);
  },
});

/** A room that was lost and entered again goes on as it was. */
function visitRoom(root: Nuvra, conference: ConferenceCall): void {
  const lost = root._lostVisit;
  root._lostVisit = null;
  if (lost?.room === conference.remoteIdentity.uri.toLowerCase()) {
    root._visit = lost;
    return lost.moveTo(conference);
  }
  const { promptCamera = false, video = true } = root.outgoingMedia ?? {};
  root._visit = new RoomVisit(conference, root, {
    video,
    asksForCamera: promptCamera,
    invited: root.state.participantsToInvite,
  });
}

/** A room goes by its own name; one that two people meet in from their chat, by the other's. */
function contactOf(
  root: Nuvra,
  room: string,
  invited: readonly string[],
  { acceptedInvite = false, reconnect }: OutgoingConferenceOptions,
): Contact | null {
  const { callContact, selectedContact } = root.state;
  if (reconnect) return callContact;
  const invitee = invited.length === 1 ? root.lookupContact(invited[0]!) : null;
  if (invitee && invitee.id === selectedContact?.id) return invitee;
  return root.lookupContact(room, acceptedInvite, acceptedInvite);
}

function comeBack(root: Nuvra, callUUID: string | undefined): void {
  if (callUUID && callUUID !== root._idOnScreen()) root.callKeeper?.endCall(callUUID); // it would ring on beside the room
  root.changeRoute('/conference', 'back to call');
}

/** An app that was woken by an invitation may still lie behind others. */
function wakeApp(root: Nuvra): void {
  void phone.app.open('nuvra://wakeup').catch(() => undefined);
  root._session.after(WAKE_WITHIN_MS, () => {
    if (root.state.appState !== 'background')
      return timestampedLog('[conference] app is foreground after accept — skipping Tap to join bubble');
    timestampedLog('[conference] still backgrounded after accept — showing Tap to join');
    void root.displayJoinNotification();
  });
}
