import type { KeyValue } from '../src/platform/keyValue';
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
import { CallEvents } from './system/CallEvents';
import { CallSound } from './system/CallSound';
import { DoNotDisturb } from './system/DoNotDisturb';
import { KnownPeople } from './system/KnownPeople';
import { modulesFor } from './system/modules';
import { NativeLog } from './system/NativeLog';
import { Notices } from './system/Notices';
import { PhonePermissions } from './system/PhonePermissions';
import { PhoneWindow } from './system/PhoneWindow';
import { PhoneBookCards } from './system/PhoneBookCards';
import { pickersFor, qrReaderFor } from './system/pickers';
import { Pushes } from './system/Pushes';
import { PushLine } from './system/PushLine';
import { type CaptureFacility, ScreenCapture } from './system/ScreenCapture';
import { SharedCopies } from './system/SharedCopies';
import { SharingDesk } from './system/SharingDesk';
import { systemAlert } from './system/systemAlert';
import { thumbnailsFrom } from './system/thumbnails';
import { unreadCounts } from './system/unreadCounts';
import { Whereabouts } from './system/Whereabouts';

/** With what a run needs to build the rest of the phone. */
export interface LentFacilities extends PhoneBodyFacilities {
  screenCapture: CaptureFacility;
}

/** Puts a phone together: each part gets those that it needs. */
function assemble(ground: Ground, options: PhoneOptions) {
  const { apiLevel, deployment, launch = () => undefined } = options;
  /** For what the phone does itself, whether the app runs or not. */
  const always = { over: new AbortController().signal, reportError: console.error };
  const databases = new PhoneDatabases(ground.runSql);
  const pairsIn = (name: string): KeyValue => keyValueIn(databases.facility(always).open(name));
  const keyValue = pairsIn('pairs.db');
  const memory = pairsIn('phone.db'); // the phone's own: it stays when the app wipes its data
  const files = new PhoneFiles(ground.folder);

  const screen = new Screen(firstView(options));
  const person = new Person(screen);
  const exits = new AppExits(memory);
  const log = new NativeLog(memory);
  const place = new AppPlace(screen, launch, ground.openLink, exits, log);
  const network = new NetworkSwitch(screen, ground.openWebSocket, ground.lanAddress);
  const sound = new CallSound(screen, place, ground.playTone);

  const cards = new PhoneBookCards({
    screen,
    place,
    memory,
    files,
    drawPhotos: options.drawPhotos,
    fitMedia: ground.fitMedia,
  });
  const doNotDisturb = new DoNotDisturb({ screen, place, cards, memory, apiLevel });
  const notices = new Notices(screen, place);
  const { timers } = ground;
  const copies = new SharedCopies(memory, timers);
  const people = new KnownPeople(databases.facility(always), screen.view.os, cards, keyValue);
  const unread = unreadCounts(memory);
  const callEvents = new CallEvents(screen, place, keyValue);
  const calls = new CallCards({ screen, place, sound, callEvents, doNotDisturb, timers });
  const pushes = new Pushes({
    screen,
    place,
    keyValue,
    log,
    calls,
    callEvents,
    people,
    doNotDisturb,
    notices,
    unread,
    copies,
  });
  const url = `${deployment.gateway}/push`;
  return {
    databases,
    keyValue,
    files,
    screen,
    person,
    exits,
    log,
    place,
    network,
    sound,
    cards,
    doNotDisturb,
    notices,
    copies,
    people,
    unread,
    callEvents,
    calls,
    pushes,
    pushLine: new PushLine({ url, network, timers, memory, run: always, taken: (push) => pushes.take(push) }),
    window: new PhoneWindow(screen),
    permissions: new PhonePermissions(screen, person, memory, ground.refuses),
    whereabouts: new Whereabouts(screen, memory, options),
    transfers: new PhoneTransfers(ground.send, files, network),
    sharing: new SharingDesk(screen, person, files, place),
    capture: new ScreenCapture(screen, person, ground.captureScreen),
  };
}

/** A phone that stays on while the app comes and goes. */
export class PhoneBody {
  /** What a person can do to the phone, and what they see of it. */
  readonly controls: PhoneControls;
  private readonly parts: ReturnType<typeof assemble>;

  constructor(
    private readonly ground: Ground,
    private readonly options: PhoneOptions,
  ) {
    this.parts = assemble(ground, options);
    this.controls = phoneControls(this.parts);
  }

  /** Nothing reaches it any more. */
  switchOff(): void {
    this.parts.pushLine.switchOff();
  }

  /** The phone for one run of the app. A new run takes the place of the one before, which must be over. */
  facilities(run: Run): LentFacilities {
    const { ground, options, parts } = this;
    const { cards, files, network, notices, person, place, screen, sharing, sound, whereabouts } = parts;
    const permissions = parts.permissions.facility(run, () => place.showSettings());
    run.over.addEventListener('abort', () => {
      sound.release();
      screen.change({ inUse: { camera: false, microphone: false } });
    });
    place.started(run);
    return {
      device: deviceFor(options, ground.deviceId, () => network.state().ipAddress ?? ''),
      deployment: options.deployment,
      app: place.facility(run),
      keyboard: parts.window.keyboard(run),
      window: parts.window.facility(run),
      alert: systemAlert(person, run),
      keyValue: parts.keyValue,
      files: filesFacility(files, run),
      databases: parts.databases.facility(run),
      secrets: secretsWith(ground.secretKey),
      transfers: parts.transfers.facility(run),
      network: network.facility(run),
      geolocation: whereabouts.facility(run, permissions),
      permissions,
      callScreen: parts.calls.facility(run),
      callAudio: sound.facility(),
      screenCapture: parts.capture.facility(run),
      push: parts.pushes.facility(run, permissions, parts.pushLine),
      notifications: notices.facility(),
      phoneBook: cards.facility(run, permissions),
      pickers: pickersFor(ground, files, person, run),
      sharing: sharing.facility(run),
      qr: qrReaderFor(person, run),
      modules: modulesFor({ ...parts, permissions, thumbnails: thumbnailsFrom(files, ground.takeStill) }, run),
    };
  }
}
