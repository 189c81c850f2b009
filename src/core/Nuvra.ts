import { accountOperations } from '../accounts';
import { addressBookOperations } from '../addressbook';
import { callOperations } from '../calls';
import { CallManager } from '../calls/CallManager';
import { conferenceOperations } from '../conference';
import { contactOperations } from '../contacts';
import { diagnosticsOperations } from '../diagnostics';
import { exportOperations } from '../export';
import { addOperations, bindMethods, type None, type Together, type Twice } from '../foundation/assemble';
import { applyAccountSettingDefaults } from '../foundation/settingsDefaults';
import { keyOperations } from '../keys';
import { locationOperations } from '../location';
import { mediaSecurityOperations } from '../media_security';
import { messagingOperations } from '../messaging';
import { preferenceOperations } from '../preferences';
import { pushOperations } from '../push';
import { qualityOperations } from '../quality';
import { syncOperations } from '../sync';
import { transferOperations } from '../transfer';
import { coreOperations } from '.';
import { firstFields, type RootFields } from './fields';
import { type AppState, firstState } from './state';
import { registerApp } from './ui/accountSettingsBridge';
import { darkMode } from './ui/darkMode';

const groups = [
  ...accountOperations,
  ...addressBookOperations,
  ...callOperations,
  ...conferenceOperations,
  ...contactOperations,
  ...coreOperations,
  ...diagnosticsOperations,
  ...exportOperations,
  ...keyOperations,
  ...locationOperations,
  ...mediaSecurityOperations,
  ...messagingOperations,
  ...preferenceOperations,
  ...pushOperations,
  ...qualityOperations,
  ...syncOperations,
  ...transferOperations,
] as const;
export type DefinedTwice = None<Twice<typeof groups>>;

export interface Nuvra extends Together<typeof groups>, RootFields {}

type Change<Name extends keyof AppState> = Pick<AppState, Name> | null;

/** The one root object: it owns the state, and its operations live in the folders that they belong to. */
export class Nuvra {
  state: AppState;

  /** `draw` draws the screens anew, all changes of the moment at once, and calls back when they are there. */
  constructor(private readonly draw: (drawn?: () => void) => void) {
    Object.assign(this, firstFields());
    bindMethods(this, Object);
    this.state = firstState(applyAccountSettingDefaults(), darkMode.isDark());
    registerApp(this);
    this.callKeeper = new CallManager(this);
    this._armHeadsetRedial();
    this.state = { ...this.state, ...this._launchedChat() }; // for the first drawing
    this._followedState = this.state;
  }

  /** The change is in force at once, also for those who look contacts and messages up. The screens follow, and then `drawn` is called. */
  setState<Name extends keyof AppState>(
    change: Change<Name> | ((state: AppState) => Change<Name>),
    drawn?: () => void,
  ): void {
    if (this.unmounted) return;
    const before = this.state;
    const changed = typeof change === 'function' ? change(before) : change;
    if (changed) this.state = { ...before, ...changed };
    if (this.state.allContacts !== before.allContacts) this.buildContactIndex();
    if (this.state.contactMessages !== before.contactMessages) this._indexShownMessages();
    if (changed || drawn) this.draw(drawn);
  }

  forceUpdate(): void {
    if (!this.unmounted) this.draw();
  }
}
addOperations(Nuvra, groups);
