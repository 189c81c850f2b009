import type { Geolocation, Position, PositionError } from '../../src/platform/geolocation';
import type { LocationForegroundServiceModule } from '../../src/platform/modules';
import type { KeyValue } from '../../src/platform/keyValue';
import type { Permissions } from '../../src/platform/permissions';
import { guarded } from '../guarded';
import type { PhoneOptions } from '../PhoneOptions';
import type { PhoneView } from '../PhoneView';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

const KEY = 'position';
/** The browser's own watch is silent while the phone lies still; real phones are not. */
const REPORTS_EVERY_MS = 1000;

const reasons = { 1: 'The app may not know the position', 2: 'No position for the app now', 3: 'No position in time' };
const positionError = (code: PositionError['code']): PositionError => Object.assign(new Error(reasons[code]), { code });

/** Where the phone is, and who may know. It remembers its place while it is switched off. */
export class Whereabouts {
  private readonly remembered: Promise<void>;
  private lostSince: number | null = null;

  constructor(
    private readonly screen: Screen,
    private readonly memory: KeyValue,
    private readonly options: Pick<PhoneOptions, 'apiLevel'>,
  ) {
    this.remembered = this.remember();
  }

  moveTo(position: PhoneView['position']): void {
    this.screen.change({ position });
    void this.memory.set(KEY, JSON.stringify(position));
  }

  /** Without satellites, the app gets no other position than the last one. */
  loseSatellites(isLost: boolean): void {
    this.lostSince = isLost ? (this.lostSince ?? Date.now()) : null;
    this.screen.change({ hasSatellites: !isLost });
  }

  facility(run: Run, permissions: Permissions): Geolocation {
    // On iOS an app that didn't say so gets nothing in the background, whatever it was allowed.
    const app = { updatesInBackground: this.screen.view.os === 'android' };
    const facility: Geolocation = {
      current: async ({ maximumAge, timeout }) => {
        await this.remembered;
        if (!this.isAllowed()) throw positionError(1);
        if (!this.isOpenTo(app)) throw positionError(2);
        return this.find(run, maximumAge, timeout);
      },
      watch: (moved, failed) => {
        const look = (): void => {
          if (this.isAllowed()) {
            if (this.lostSince === null && this.isOpenTo(app)) guarded(run, moved)(this.positionAt(Date.now()));
            return;
          }
          end();
          guarded(run, failed)(positionError(1));
        };
        const timer = setInterval(look, REPORTS_EVERY_MS);
        const end = (): void => {
          clearInterval(timer);
          run.over.removeEventListener('abort', end);
        };
        run.over.addEventListener('abort', end);
        return { remove: end };
      },
    };
    if (this.screen.view.os === 'android') return facility;
    return {
      ...facility,
      configure: ({ backgroundUpdates }) => void (app.updatesInBackground = backgroundUpdates),
      requestPermission: async () => {
        const answer = await permissions.request('location');
        if (answer !== 'granted' && answer !== 'limited') throw positionError(1);
      },
    };
  }

  /** Android's sign that an app goes on following the phone while others are in front. */
  service(run: Run): LocationForegroundServiceModule {
    const show = (isFollowed: boolean): void => this.screen.change({ isFollowed });
    run.over.addEventListener('abort', () => show(false));
    return { startService: () => show(true), stopService: () => show(false) };
  }

  private isAllowed(): boolean {
    const { location, 'location-always': always } = this.screen.view.permissions;
    return [location, always].some((answer) => answer === 'granted' || answer === 'limited');
  }

  private isOpenTo(app: { updatesInBackground: boolean }): boolean {
    const { appState, os, permissions } = this.screen.view;
    if (appState === 'active' || appState === 'inactive') return true;
    const isOldAndroid = os === 'android' && (this.options.apiLevel ?? 34) < 29;
    return app.updatesInBackground && (isOldAndroid || permissions['location-always'] === 'granted');
  }

  private async find(run: Run, maximumAge: number, timeout: number): Promise<Position> {
    const now = Date.now();
    if (this.lostSince === null || now - this.lostSince < maximumAge) return this.positionAt(this.lostSince ?? now);
    return new Promise((found, failed) => {
      const end = (): void => {
        clearTimeout(timer);
        stop();
        run.over.removeEventListener('abort', end);
      };
      const timer = setTimeout(() => {
        end();
        failed(positionError(3));
      }, timeout);
      const stop = this.screen.watch(() => {
        if (this.lostSince !== null) return;
        end();
        found(this.positionAt(Date.now()));
      });
      run.over.addEventListener('abort', end);
    });
  }

  private positionAt(timestamp: number): Position {
    return { coords: { ...this.screen.view.position }, timestamp };
  }

  private async remember(): Promise<void> {
    const { position } = this.screen.view;
    const text = await this.memory.get(KEY);
    if (text && position === this.screen.view.position) this.screen.change({ position: JSON.parse(text) });
  }
}

/** Each phone begins somewhere else in the same city, some kilometres from the others. */
export function firstPosition(name: string): PhoneView['position'] {
  let seed = 7;
  for (const character of name) seed = (seed * 31 + character.charCodeAt(0)) % 9973;
  return { latitude: 52.34 + (seed % 97) / 1500, longitude: 4.84 + (seed % 89) / 900, accuracy: 12 };
}
