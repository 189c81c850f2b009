import type { Deployment } from '../src/platform/deployment';
import type { Device, Os } from '../src/platform/device';
import type { KeyValue } from '../src/platform/keyValue';
import type { PermissionAnswer } from '../src/platform/permissions';
import type { PhoneBodyFacilities } from '../src/platform/phone';
import type { PhoneBookCard } from '../src/platform/phoneBook';
import { type PhoneControls, phoneControls } from './controls';
import { deviceFor } from './device';
import type { Ground } from './Ground';
import { NetworkSwitch } from './network/NetworkSwitch';
import { PhoneTransfers } from './network/PhoneTransfers';
import { Person } from './Person';
import { firstView } from './PhoneView';
import type { Run } from './Run';
import { Screen } from './Screen';
import { PhoneDatabases } from './storage/databases';
import { filesFacility } from './storage/filesFacility';
import { keyValueIn } from './storage/keyValue';
import { PhoneFiles } from './storage/PhoneFiles';
import { secretsWith } from './storage/secrets';
import { AppPlace } from './system/AppPlace';
import { callScreenFor } from './system/callScreen';
import { modulesFor } from './system/modules';
import { notificationsFor } from './system/notifications';
import { PhoneWindow } from './system/PhoneWindow';
import { permissionsFor } from './system/permissions';
import { phoneBookOf } from './system/phoneBook';
import { pickersFor, qrReaderFor } from './system/pickers';
import { SharingDesk } from './system/Sharing';
import { systemAlert } from './system/systemAlert';

export interface PhoneOptions {
  /** Each name is a phone of its own, with its own storage. */
  name: string;
  os?: Os;
  /** Android's. */
  apiLevel?: number;
  deployment: Deployment;
  /** What a new phone answers when an app asks; "denied" makes it ask the person. */
  permissions?: PermissionAnswer;
  phoneBook?: PhoneBookCard[];
  /** Starts the app when something on the phone wants it while it is closed. */
  launch?: () => void;
}

/** For what the phone does itself, whether the app runs or not. */
const ALWAYS_ON = { over: new AbortController().signal, reportError: console.error };

/** A phone that stays on while the app comes and goes. */
export class PhoneBody {
  /** What a person can do to the phone, and what they see of it. */
  readonly controls: PhoneControls;

  private readonly screen: Screen;
  private readonly person: Person;
  private readonly place: AppPlace;
  private readonly window: PhoneWindow;
  private readonly network: NetworkSwitch;
  private readonly databases: PhoneDatabases;
  private readonly keyValue: KeyValue;
  private readonly files: PhoneFiles;
  private readonly transfers: PhoneTransfers;
  private readonly sharing: SharingDesk;

  constructor(
    private readonly ground: Ground,
    private readonly options: PhoneOptions,
  ) {
    this.screen = new Screen(firstView(options));
    this.person = new Person(this.screen);
    this.place = new AppPlace(this.screen, options.launch ?? (() => undefined), ground.openLink);
    this.window = new PhoneWindow(this.screen);
    this.network = new NetworkSwitch(this.screen, ground.openWebSocket);
    this.databases = new PhoneDatabases(ground.runSql);
    this.keyValue = keyValueIn(this.databases.facility(ALWAYS_ON).open('pairs.db'));
    this.files = new PhoneFiles(ground.folder);
    this.transfers = new PhoneTransfers(ground.send, this.files, this.network);
    this.sharing = new SharingDesk(this.screen, this.person, this.files, this.place);
    this.controls = phoneControls(this.screen, this.person, this.place, this.window, this.network, this.sharing);
  }

  /** The phone for one run of the app. A new run takes the place of the one before, which must be over. */
  facilities(run: Run): PhoneBodyFacilities {
    const { screen, person, place, files } = this;
    const openSettings = (): void => place.moveTo('background');
    const permissions = permissionsFor(screen, person, openSettings, run);
    place.started(run);
    return {
      device: this.device(),
      deployment: this.options.deployment,
      app: place.facility(run),
      keyboard: this.window.keyboard(run),
      window: this.window.facility(run),
      alert: systemAlert(person, run),
      keyValue: this.keyValue,
      files: filesFacility(files, run),
      databases: this.databases.facility(run),
      secrets: secretsWith(this.ground.secretKey),
      transfers: this.transfers.facility(run),
      network: this.network.facility(run),
      permissions,
      callScreen: callScreenFor(place, run),
      push: { requestPermission: async () => true, getToken: async () => `${this.options.name}-push` },
      notifications: notificationsFor(screen),
      phoneBook: phoneBookOf(this.options.phoneBook ?? [], permissions),
      pickers: pickersFor(this.ground, files, person, run),
      sharing: this.sharing.facility(run),
      qr: qrReaderFor(person, run),
      modules: modulesFor(screen, place, run),
    };
  }

  private device(): Device {
    return deviceFor(this.options, this.ground.deviceId);
  }
}
