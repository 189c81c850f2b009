import { phone } from '../platform/phone';
import { channel } from './channel';
import type { ConferenceCall } from './ConferenceCall';
import { Emitter } from './Emitter';
import { Identity } from './Identity';
import { identityOf } from './incoming';
import { Message } from './Message';
import { Participant } from './Participant';
import type { ConferenceEvents, LocalParticipantEntry, RoomPerson } from './roomTypes';
import { SharedFile } from './SharedFile';
import type { Done } from './types';
import type { PublisherRecord, RoomEvent, RoomRequest } from './wire';

const RADIO = 'application/vnd.drv.radio-ptt+json';

const log = channel('nuvrartc:Conference');

/** Who is in the room, what is said there, and what its people may do to each other. */
export abstract class Room extends Emitter<ConferenceEvents> {
  abstract readonly id: string;
  abstract readonly localIdentity: Identity;
  /** By feed id and by publisher id. */
  readonly _participants = new Map<string, Participant>();
  activeParticipants: RoomPerson[] = [];
  raisedHands: RoomPerson[] = [];
  readonly sharedFiles: SharedFile[] = [];
  readonly #messages = new Map<string, Message<string | null>>();
  /** Publisher ids of the radios that the user has keyed, and nobody has let go of. */
  protected readonly _keyedRadios = new Set<string>();
  protected _isTerminated = false;

  abstract _sendRequest(request: RoomRequest, done: Done | null): void;
  abstract getLocalStreams(): MediaStream[];
  protected abstract readonly _self: ConferenceCall;

  get participants(): Participant[] {
    return [...new Set(this._participants.values())];
  }

  get messages(): Message<string | null>[] {
    return [...this.#messages.values()];
  }

  configureRoom(active: string[], failed?: (error: Error) => void): void {
    if (!Array.isArray(active)) return;
    this._sendRequest({ nuvrartc: 'videoroom-configure', session: this.id, active_participants: active }, (error) => {
      if (!error) return log('Configure room send: %o', active);
      log('Error configuring room: %s', error);
      failed?.(error);
    });
  }

  inviteParticipants(participants: string[]): void {
    if (this._isTerminated || !Array.isArray(participants) || participants.length === 0) return;
    log('Inviting participants: %o', participants);
    this._sendRequest({ nuvrartc: 'videoroom-invite', session: this.id, participants }, null);
  }

  removeParticipants(participants: string[]): void {
    if (this._isTerminated || !Array.isArray(participants) || participants.length === 0) return;
    log('Removing participants: %o', participants);
    this._sendRequest({ nuvrartc: 'videoroom-remove', session: this.id, participants }, null);
  }

  sendMessage(content: string, contentType = 'text/plain'): Message<string | null> {
    const made = { content, contentType, timestamp: new Date(), type: 'normal' };
    const message = new Message<string | null>(made, this.localIdentity, 'pending');
    this.#messages.set(message.id, message);
    this.emit('sendingMessage', message);
    log('Sending message: %o', message);
    this._sendRequest(
      {
        nuvrartc: 'videoroom-message',
        session: this.id,
        message_id: message.id,
        content: message.content,
        content_type: message.contentType,
      },
      (error) => {
        if (!error) return;
        log('Error sending message: %s', error);
        message._setState('failed');
      },
    );
    return message;
  }

  sendComposing(state: string): void {
    this._sendRequest({ nuvrartc: 'videoroom-composing-indication', session: this.id, state }, (error) => {
      if (error) log('Error sending message: %s', error);
    });
  }

  muteAudioParticipants(): void {
    log('Muting audio for all partcipants');
    this._sendRequest({ nuvrartc: 'videoroom-mute-audio-participants', session: this.id }, null);
  }

  muteParticipant(publisherId: string, muted: boolean): void {
    if (this._isTerminated) return;
    if (!isName(publisherId)) return log('muteParticipant: missing/empty participant id, ignoring');
    log('Muting participant %s -> muted=%s', publisherId, muted);
    this._sendRequest(
      {
        nuvrartc: 'videoroom-mute-participant',
        session: this.id,
        participant_id: publisherId,
        muted: Boolean(muted),
      },
      null,
    );
  }

  radioPtt(endpoint: string, action: 'press' | 'release' = 'press'): string | null {
    if (this._isTerminated) return null;
    if (!isName(endpoint)) {
      log('radioPtt: missing/empty participant id, ignoring');
      return null;
    }
    if (action !== 'press' && action !== 'release') {
      log('radioPtt: invalid action %s, ignoring', action);
      return null;
    }
    if (action === 'press') this._keyedRadios.add(endpoint);
    else this._keyedRadios.delete(endpoint);
    const id = phone.crypto.uuid();
    log('Radio PTT %s for %s (id %s)', action, endpoint, id);
    this._sendRequest(
      {
        nuvrartc: 'videoroom-message',
        session: this.id,
        message_id: phone.crypto.uuid(),
        content: JSON.stringify({ action, id, endpoint }), // radios read the members in this order
        content_type: RADIO,
      },
      (error) => {
        if (error) log('Radio PTT %s failed: %s', action, error);
      },
    );
    return id;
  }

  toggleHand(publisherId?: string): void {
    log('Toggle hand state');
    const whose = publisherId === undefined ? {} : { session_id: publisherId };
    this._sendRequest({ nuvrartc: 'videoroom-toggle-hand', session: this.id, ...whose }, (error) => {
      if (error) log('Error toggling hand: %s', error);
    });
  }

  protected _handleRoomEvent({ event, data }: Exclude<RoomEvent, { event: 'session-state' }>): void {
    switch (event) {
      case 'initial-publishers':
        for (const publisher of data.publishers) this.#meet(publisher);
        break;
      case 'publishers-joined':
        for (const publisher of data.publishers) {
          log('Participant joined: %o', publisher);
          const isHeld = this._participants.has(publisher.id);
          const participant = this.#meet(publisher);
          if (!isHeld) this.emit('participantJoined', participant);
        }
        break;
      case 'publisher-updated':
        this.#update(this._participants.get(data.publisher), data);
        break;
      case 'publishers-left':
        for (const id of data.publishers) this.#miss(id);
        break;
      case 'feed-attached':
        void this._participants.get(data.feed)?._handleOffer(data.sdp);
        break;
      case 'feed-established': {
        const participant = this._participants.get(data.feed);
        if (participant?._pc) participant._setState('established');
        break;
      }
      case 'configure': {
        const originator = data.originator === 'videoroom' ? 'videoroom' : this.#identityOf(data.originator);
        this.activeParticipants = this.#peopleOf(data.active_participants);
        this.emit('roomConfigured', { originator, activeParticipants: this.activeParticipants });
        break;
      }
      case 'raised-hands':
        this.raisedHands = this.#peopleOf(data.raised_hands);
        this.emit('raisedHands', { raisedHands: this.raisedHands });
        break;
      case 'conference-audio-levels':
        for (const { participant_id, rx_peak, rx } of data.levels ?? []) {
          if (participant_id) this._participants.get(participant_id)?.setAudioLevel(rx_peak ?? rx ?? 0);
        }
        break;
      case 'file-sharing': {
        const files = data.files.map(
          ({ filename, filesize, uploader, session }) =>
            new SharedFile(filename, filesize, identityOf(uploader), session),
        );
        this.sharedFiles.push(...files);
        this.emit('fileSharing', files);
        break;
      }
      case 'message': {
        const message = new Message<string | null>(data, identityOf(data.sender), 'received');
        this.#messages.set(message.id, message);
        this.emit('message', message);
        break;
      }
      case 'message-delivery':
        this.#messages.get(data.message_id)?._setState(data.delivered ? 'delivered' : 'failed');
        break;
      case 'composing-indication':
        this.emit('composingIndication', {
          refresh: data.refresh,
          sender: identityOf(data.sender),
          state: data.state,
        });
        break;
      case 'mute-audio':
        this.emit('muteAudio', { originator: this.#identityOf(data.originator) });
        break;
      case 'mute-request':
        this.emit('muteRequest', { muted: data.muted, originator: this.#identityOf(data.originator) });
        break;
      case 'invite-status': {
        const { participant, state, code, reason } = data;
        this.emit('inviteStatus', { participant, state, code, reason });
        break;
      }
    }
  }

  #meet(publisher: PublisherRecord): Participant {
    const held = this._participants.get(publisher.id);
    if (held) {
      this.#update(held, publisher);
      return held;
    }
    const identity = new Identity(publisher.uri, publisher.display_name);
    const participant = new Participant(publisher.id, identity, this._self, publisher);
    this._participants.set(participant.id, participant);
    this._participants.set(participant.publisherId, participant);
    return participant;
  }

  #update(
    participant: Participant | undefined,
    { muted, radio_ptt }: Pick<PublisherRecord, 'muted' | 'radio_ptt'>,
  ): void {
    if (muted !== undefined) participant?.setMuted(muted);
    if (radio_ptt !== undefined) participant?.setRadioPtt(radio_ptt);
    if (participant && radio_ptt?.state === 'idle') this._keyedRadios.delete(participant.publisherId);
  }

  #miss(publisherId: string): void {
    const participant = this._participants.get(publisherId);
    if (!participant) return;
    this._participants.delete(participant.id);
    this._participants.delete(participant.publisherId);
    this.emit('participantLeft', participant);
  }

  #identityOf(originator: string | undefined): Identity | undefined {
    if (originator === this.id) return this.localIdentity;
    return originator === undefined ? undefined : this._participants.get(originator)?.identity;
  }

  /** Drops those who are not here, or not yet. */
  #peopleOf(ids: string[]): RoomPerson[] {
    return ids.flatMap((id) => (id === this.id ? this.#localEntry() : (this._participants.get(id) ?? [])));
  }

  #localEntry(): LocalParticipantEntry {
    const { id, localIdentity: identity } = this;
    return { id, publisherId: id, identity, streams: this.getLocalStreams() };
  }
}

const isName = (id: unknown): boolean => typeof id === 'string' && id !== '';
