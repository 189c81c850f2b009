/*
 * Carries out the controls on the live parts of a server, handing each call to the part that it
 * concerns. Disturbances are only put on a list here and take effect when traffic passes later.
 * Changes to accounts, keys, books, call summaries and messages wait for `store.safe()` before
 * they resolve, and those that may take several writes are grouped with `store.atomically`. This
 * module keeps no state of its own; it lives in the parts handed to `controlsOf`.
 */
import { randomUUID } from 'node:crypto';
import type { Accounts } from '../accounts/Accounts';
import type { AddressBooks } from '../addressbook/AddressBooks';
import type { SimulatedSeats } from '../conference/SimulatedSeats';
import type { VideoRooms } from '../conference/VideoRooms';
import type { CallHistory } from '../calls/CallHistory';
import type { CallReports } from '../calls/CallReports';
import type { Calls } from '../calls/Calls';
import type { Entrance } from '../connections/Entrance';
import type { Escrow } from '../keys/Escrow';
import type { Messages } from '../messages/Messages';
import type { Post } from '../messages/Post';
import type { Store } from '../store/Store';
import type { Disturbances } from './Disturbances';
import type { RelayLog } from './RelayLog';
import type { InjectedMessage, SeededAccount, ServerControls } from './ServerControls';

interface Rooms {
  books: AddressBooks;
  callHistory: CallHistory;
  callReports: CallReports;
  store: Store;
  accounts: Accounts;
  escrow: Escrow;
  messages: Messages;
  post: Post;
  disturbances: Disturbances;
  log: RelayLog;
  entrance: Entrance;
  conferences: VideoRooms;
  simulated: SimulatedSeats;
  calls: Calls;
}

export const controlsOf = (rooms: Rooms): ServerControls => ({
  async seedAccount(account) {
    // `seed` makes several writes that belong together. It has to stay synchronous, since nothing
    // here waits for a promise from it.
    rooms.store.atomically(() => seed(account, rooms));
    await rooms.store.safe();
  },
  async deleteEscrowedKey(account) {
    rooms.escrow.delete(account);
    await rooms.store.safe();
  },

  async cutSockets(account) {
    // Without an account this is the same call that `goDown` makes to cut everybody.
    rooms.entrance.cut(account);
  },
  async goDown() {
    // Set before the cut, so that a client that reconnects at once already finds the server down.
    rooms.entrance.isDown = true;
    rooms.entrance.cut();
    rooms.conferences.endAll(); // a server that starts again knows of none
  },
  async comeBack() {
    rooms.entrance.isDown = false;
  },

  async disturbRegistrations(disturbance) {
    rooms.disturbances.registrations.add(disturbance);
  },
  async disturbMessages(disturbance) {
    rooms.disturbances.messages.add(disturbance);
  },
  async disturbHttp(disturbance) {
    rooms.disturbances.http.add(disturbance);
  },
  async disturbRequests(disturbance) {
    rooms.disturbances.requests.add(disturbance);
  },
  async disturbBook(disturbance) {
    // Both kinds come through one control, and only a wish about pictures has this member. It must
    // land on the list that `pictureCode()` takes from, as `book()` never looks there.
    if ('pictureCode' in disturbance) rooms.disturbances.pictures.add(disturbance);
    else rooms.disturbances.books.add(disturbance);
  },
  async disturbPushes(disturbance) {
    rooms.disturbances.pushes.add(disturbance);
  },
  async disturbInvites(disturbance) {
    rooms.disturbances.invites.add(disturbance);
  },
  async bookOf(account) {
    return rooms.books.all(account);
  },
  async loseBook(account) {
    rooms.store.atomically(() => rooms.books.lose(account));
    await rooms.store.safe();
  },
  async stripHeaders() {
    rooms.calls.stripsHeaders = true;
  },
  async stripSignatures() {
    rooms.calls.stripsSignatures = true;
  },
  async calmDown() {
    // Cleared first, because the last call runs the held-back callbacks at once, and they should
    // find these flags already off.
    rooms.calls.stripsHeaders = false;
    rooms.calls.stripsSignatures = false;
    rooms.disturbances.calmDown();
  },

  async setCallee(address, behaviour) {
    rooms.calls.setCallee(address, behaviour);
  },
  async setCallSummary(callId, fields) {
    rooms.callReports.change(callId, fields);
    await rooms.store.safe();
  },
  async digitsOf(address) {
    return rooms.calls.digitsOf(address);
  },

  async injectMessage(message) {
    // The id may be made inside `inject`, so it comes back through `atomically` for the caller.
    const id = rooms.store.atomically(() => inject(message, rooms));
    await rooms.store.safe();
    return id;
  },
  async relayLog() {
    return rooms.log.read();
  },

  async seatInRoom(room, person) {
    await rooms.simulated.seat(room, person);
  },
  async changeSeat(room, uri, change) {
    rooms.simulated.changeOf(room, uri, change);
  },
  async leaveSeat(room, uri) {
    await rooms.simulated.leave(room, uri);
  },
  async withholdMedia(room, address, isWithheld = true) {
    // An unknown room counts as empty, so nothing happens. The loop doesn't stop at the first
    // match: somebody who is in the room twice is changed in both places, but only where they
    // publish.
    for (const { person, publication } of rooms.conferences.find(room)?.people ?? []) {
      if (person.uri === address && publication) publication.isWithheld = isWithheld;
    }
  },
  async roomReport(room) {
    const people = rooms.conferences.find(room)?.people ?? [];
    // Somebody who publishes nothing is still listed, with 0 for sound and picture.
    return people.map(({ person, type = 'webrtc', publication }) => ({
      uri: person.uri,
      type,
      sound: publication?.packets.audio ?? 0,
      picture: publication?.packets.video ?? 0,
    }));
  },
});

function seed(
  { address, password, displayName, email, publicKey, escrowedKey, book, calls, pstn }: SeededAccount,
  rooms: Rooms,
): void {
  const { accounts, escrow } = rooms;
  // When `create` reports no success the password is set instead, so the same address can be
  // seeded again.
  if (!accounts.create(address, password)) accounts.setPassword(address, password);
  // Only undefined leaves a field as it was; an empty name is written too.
  if (displayName !== undefined) accounts.change(address, 'display_name', displayName);
  if (email !== undefined) accounts.change(address, 'email', email);
  if (pstn !== undefined) accounts.setPstn(address, pstn);
  if (publicKey !== undefined) accounts.change(address, 'public_key', publicKey);
  if (escrowedKey !== undefined) escrow.put(address, escrowedKey);
  if (book) rooms.books.seed(address, book);
  if (calls) rooms.callHistory.seed(address, calls);
}

function inject(given: InjectedMessage, { messages, post }: Rooms): string {
  // A given id or time is kept, so a test can repeat an id or send an old message. Otherwise both
  // are made here.
  const message = {
    message_id: given.id ?? randomUUID(),
    content_type: given.contentType,
    content: given.content,
    sender: { uri: given.sender, display_name: given.senderName ?? '' },
    receiver: given.receiver,
    timestamp: given.timestamp ?? new Date().toISOString(),
    type: 'normal',
    disposition_notification: ['positive-delivery', 'display'],
    metadata: given.metadata,
  };
  // `skipJournal` decides only how the message is recorded; it is brought to the receiver either
  // way.
  if (given.skipJournal) messages.note(message, 'accepted');
  else messages.fileFor(given.receiver, message, given.sender);
  post.bring(message);
  return message.message_id;
}
