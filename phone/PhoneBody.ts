import type { KeyValue } from '../src/platform/keyValue';
import type { UnreadModule } from '../src/platform/modules';
import type { PhoneBodyFacilities } from '../src/platform/phone';
import { type PhoneControls, phoneControls } from './controls';
import { deviceFor } from './device';
import type { Ground } from './Ground';
import { NetworkSwitch } from './network/NetworkSwitch';
import { PhoneTransfers } from './network/PhoneTransfers';
import { Person } from './Person';
import type { PhoneOptions } from './PhoneOptions';
import { firstView } from './PhoneView';
import type { Run } from './Run';
import { Screen } from './Screen';
import { PhoneDatabases } from './storage/databases';
import { filesFacility } from './storage/filesFacility';
import { keyValueIn } from './storage/keyValue';
import { PhoneFiles } from './storage/PhoneFiles';
import { secretsWith } from './storage/secrets';
import { AppExits } from './system/AppExits';
import { AppPlace } from './system/AppPlace';
import { CallCards } from './system/CallCards';
import { CallSound } from './system/CallSound';
import { modulesFor } from './system/modules';
import { NativeLog } from './system/NativeLog';
import { notificationsFor } from './system/notifications';
import { PhonePermissions } from './system/PhonePermissions';
import { PhoneWindow } from './system/PhoneWindow';
import { phoneBookOf } from './system/phoneBook';
import { pickersFor, qrReaderFor } from './system/pickers';
import { pushFor, pushToken } from './system/push';
import { SharingDesk } from './system/SharingDesk';
import { seededPhoneBook } from './system/seededPhoneBook';
import { systemAlert } from './system/systemAlert';
import { thumbnailsFrom } from './system/thumbnails';
import { unreadCounts } from './system/unreadCounts';
import { Whereabouts } from './system/Whereabouts';

/** For what the phone does itself, whether the app runs or not. */
const ALWAYS_ON = { over: new AbortController().signal, reportError: console.error };

/** A phone that stays on while the app comes and goes. */
export class PhoneBody {
  /** What a person can do to the phone, and what they see of it. */
  readonly controls: PhoneControls;

  private readonly screen: Screen;
  private readonly person: Person;
  private readonly place: AppPlace;
  private readonly exits: AppExits;
  private readonly log: NativeLog;
  private readonly window: PhoneWindow;
  private readonly permissions: PhonePermissions;
  private readonly network: NetworkSwitch;
  private readonly databases: PhoneDatabases;
  private readonly keyValue: KeyValue;
  private readonly files: PhoneFiles;
  private readonly transfers: PhoneTransfers;
  private readonly sharing: SharingDesk;
  private readonly unread: UnreadModule;
  private readonly whereabouts: Whereabouts;
  private readonly sound: CallSound;
  private readonly calls: CallCards;

  constructor(
    private readonly ground: Ground,
    private readonly options: PhoneOptions,
  ) {
    const { launch = () => undefined } = options;
    this.databases = new PhoneDatabases(ground.runSql);
    const pairsIn = (name: string): KeyValue => keyValueIn(this.databases.facility(ALWAYS_ON).open(name));
    this.keyValue = pairsIn('pairs.db');
    const memory = pairsIn('phone.db'); // the phone's own: it stays when the app wipes its data
    this.files = new PhoneFiles(ground.folder);

    this.screen = new Screen(firstView(options));
    this.person = new Person(this.screen);
    this.exits = new AppExits(memory);
    this.log = new NativeLog(memory);
    this.place = new AppPlace(this.screen, launch, ground.openLink, this.exits, this.log);
    this.window = new PhoneWindow(this.screen);
    this.permissions = new PhonePermissions(this.screen, this.person, memory, ground.refuses);
    this.unread = unreadCounts(memory);
    this.whereabouts = new Whereabouts(this.screen, memory, options);

    this.network = new NetworkSwitch(this.screen, ground.openWebSocket, ground.lanAddress);
    this.transfers = new PhoneTransfers(ground.send, this.files, this.network);
    this.sharing = new SharingDesk(this.screen, this.person, this.files, this.place);
    this.sound = new CallSound(this.screen, this.place, ground.playTone);
    this.calls = new CallCards(this.screen, this.place, this.sound);
    const { screen, person, place, window, permissions, network, sharing, whereabouts, sound, calls } = this;
    this.controls = phoneControls({
      screen,
      person,
      place,
      window,
      permissions,
      network,
      sharing,
      whereabouts,
      sound,
      calls,
    });
  }

  /** The phone for one run of the app. A new run takes the place of the one before, which must be over. */
  facilities(run: Run): PhoneBodyFacilities {
    const { ground, options, screen, person, place, files, sharing, unread, whereabouts, sound } = this;
    const { deviceId } = ground;
    const permissions = this.permissions.facility(run, () => place.moveTo('settings'));
    const thumbnails = thumbnailsFrom(files, ground.takeStill);
    run.over.addEventListener('abort', () => {
      sound.release();
      screen.change({ inUse: { camera: false, microphone: false } });
    });
    place.started(run);
    return {
      device: deviceFor(options, deviceId, () => this.network.state().ipAddress ?? ''),
      deployment: options.deployment,
      app: place.facility(run),
      keyboard: this.window.keyboard(run),
      window: this.window.facility(run),
      alert: systemAlert(person, run),
      keyValue: this.keyValue,
      files: filesFacility(files, run),
      databases: this.databases.facility(run),
      secrets: secretsWith(ground.secretKey),
      transfers: this.transfers.facility(run),
      network: this.network.facility(run),
      geolocation: whereabouts.facility(run, permissions),
      permissions,
      callScreen: this.calls.facility(run),
      callAudio: sound.facility(),
      push: pushFor(permissions, pushToken(screen.view.os === 'ios' ? 'voip' : 'fcm', deviceId)),
      notifications: notificationsFor(screen),
      phoneBook: phoneBookOf(options.phoneBook ?? seededPhoneBook, permissions),
      pickers: pickersFor(ground, files, person, run),
      sharing: sharing.facility(run),
      qr: qrReaderFor(person, run),
      modules: modulesFor(
        {
          screen,
          place,
          sharing,
          permissions,
          unread,
          thumbnails,
          whereabouts,
          deviceId,
          sound,
          exits: this.exits,
          log: this.log,
        },
        run,
      ),
    };
  }
}
