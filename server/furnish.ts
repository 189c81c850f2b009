import { join } from 'node:path';
import { Accounts } from './accounts/Accounts';
import { enrolling } from './accounts/enrolling';
import { settings } from './accounts/settings';
import { AddressBooks } from './addressbook/AddressBooks';
import { bookRequests, noBook } from './addressbook/bookRequests';
import { Pictures } from './addressbook/Pictures';
import { CallHistory } from './calls/CallHistory';
import { CallReports } from './calls/CallReports';
import { Calls } from './calls/Calls';
import { Invitations } from './conference/Invitations';
import { RoomFiles } from './conference/RoomFiles';
import { publishHum, relay } from './conference/relay';
import { roomRequests } from './conference/roomRequests';
import { SimulatedSeats } from './conference/SimulatedSeats';
import { VideoRooms } from './conference/VideoRooms';
import { configuring, type Place, resolving } from './configuration/discovery';
import { Entrance } from './connections/Entrance';
import { Reception } from './connections/requests';
import { Switchboard } from './connections/Switchboard';
import { controlling } from './controls/controlling';
import { controlsOf } from './controls/controls';
import { Disturbances } from './controls/Disturbances';
import { RelayLog } from './controls/RelayLog';
import type { ServerControls } from './controls/ServerControls';
import { Reports } from './dispositions/Reports';
import { StoredFiles } from './files/StoredFiles';
import { TransferTokens } from './files/TransferTokens';
import { transferring } from './files/transferring';
import { CallLinks } from './guests/CallLinks';
import { Guests } from './guests/Guests';
import { plainPages } from './http/plainPages';
import { Site } from './http/Site';
import type { Endpoint } from './http/visit';
import { Journal } from './journal/Journal';
import { operations } from './journal/operations';
import { Escrow } from './keys/Escrow';
import { publicKeys } from './keys/publicKeys';
import { Messages } from './messages/Messages';
import { Post } from './messages/Post';
import { sending } from './messages/sending';
import { Pushes } from './push/Pushes';
import { PushTokens } from './push/PushTokens';
import { Devices } from './registration/Devices';
import { registering } from './registration/registering';
import type { Stamps } from './store/Stamps';
import type { Store } from './store/Store';
import { Timers } from './Timers';

export interface Rooms {
  accounts: Accounts;
  entrance: Entrance;
  controls: ServerControls;
  timers: Timers;
  conferences: VideoRooms;
  tidyUp(): void;
}

/** Puts the rooms of the server together: who answers what, and who needs whom for it. */
export function furnish(given: {
  store: Store;
  stamps: Stamps;
  folder: string;
  domains: readonly string[];
  /** Known once the port is. */
  place: () => Place;
  remoteControls: boolean;
  addressBook: boolean;
  publicUrl: string | undefined;
}): Rooms {
  const { store, stamps, domains, place } = given;
  const timers = new Timers();
  const disturbances = new Disturbances(timers);
  const log = new RelayLog();
  const switchboard = new Switchboard(timers);
  const accounts = new Accounts(store, domains);
  const devices = new Devices(store, stamps);
  const messages = new Messages(store, stamps);
  const pushTokens = new PushTokens(store);
  const pushes = new Pushes(store, pushTokens, disturbances, timers, (account, address) =>
    books.blocks(account, address),
  );
  const post = new Post(switchboard, disturbances, pushes);
  const pictures = new Pictures(store, stamps, post);
  const books = new AddressBooks(store, stamps, pictures);
  const reports = new Reports(devices, messages, switchboard);
  const escrow = new Escrow(store, post);
  const tokens = new TransferTokens();
  const files = new StoredFiles(store, join(given.folder, 'files'));
  const invitations = new Invitations({
    accounts,
    switchboard,
    pushes,
    behaviourOf: (address) => calls.behaviourOf(address),
    seat: (room, uri) =>
      void simulated.seat(room.address, { uri, displayName: accounts.find(uri)?.display_name ?? '' }),
  });
  const conferences = new VideoRooms(relay, switchboard, invitations, (stay) => callHistory.add(stay));
  const simulated = new SimulatedSeats(conferences, publishHum);

  const callHistory = new CallHistory(store, accounts);
  const callReports = new CallReports(store);
  const links = new CallLinks(store);
  const guests = new Guests({ accounts, switchboard, timers });
  const calls = new Calls({
    accounts,
    links,
    devices,
    switchboard,
    disturbances,
    timers,
    pushes,
    ended(call) {
      callHistory.add(call);
      callReports.add(call);
    },
  });
  const reception = new Reception(store, disturbances, guests, {
    ...registering({
      accounts,
      guests,
      devices,
      switchboard,
      reports,
      tokens,
      disturbances,
      conferences,
      calls,
      pushTokens,
      pushes,
    }),
    ...sending(accounts, messages, post),
    ...reports.requests,
    ...operations(messages, switchboard, files),
    ...new Journal(store, stamps).requests,
    ...publicKeys(accounts),
    ...escrow.requests,
    ...(given.addressBook ? bookRequests(books, pictures, disturbances) : noBook()),
    ...calls.requests,
    ...links.requests,
    ...roomRequests(accounts, conferences, simulated),
  });

  const endpoints = new Map<string, Endpoint>([
    ['resolve', resolving(domains, place)],
    ['dnslookup.php', resolving(domains, place)],
    ['nuvra-config.json', configuring({ ...given, domains, place })],
    ['Nuvra', configuring({ ...given, domains, place })], // where an app looks that has found no domain yet
    ['enrollment', enrolling(accounts, store)],
    ['settings', settings(accounts, callHistory, callReports)],
    ['guest', guests.endpoint],
    ['qos', callReports.summaries],
    ['trace', callReports.traces],
    ...plainPages,
    ['filesharing', new RoomFiles(conferences, join(given.folder, 'conferences')).endpoint],
    ['filetransfer', transferring({ store, accounts, messages, post, tokens, files, url: () => place().url })],
  ]);
  const site = new Site(store, disturbances, endpoints);
  const entrance = new Entrance({ site, reception, switchboard, store, log, pushes });
  const controls = controlsOf({
    books,
    callHistory,
    callReports,
    store,
    accounts,
    escrow,
    messages,
    post,
    disturbances,
    log,
    entrance,
    conferences,
    simulated,
    calls,
  });
  if (given.remoteControls) endpoints.set('controls', controlling(controls));

  return {
    accounts,
    entrance,
    controls,
    timers,
    conferences,
    tidyUp() {
      messages.tidyUp();
      files.tidyUp();
      pushes.tidyUp();
    },
  };
}
