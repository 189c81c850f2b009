import { accountOperations } from '../accounts';
import { addressBookOperations } from '../addressbook';
import { callOperations } from '../calls';
import { CallManager } from '../calls/CallManager';
import { conferenceOperations } from '../conference';
import { contactOperations } from '../contacts';
import { diagnosticsOperations } from '../diagnostics';
import { exportOperations } from '../export';
import { addOperations, bindMethods, lendFields, type None, type Together, type Twice } from '../foundation/assemble';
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
import type { App } from './App';
import { fieldsOfAccount, type RootFields } from './fields';
import { type AppState, firstState, stateOfAccount } from './state';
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

/** The root object of an account: it owns the state, and its operations live in the folders that they belong to. */
export class Nuvra {
  state: AppState;
  callKeeper: CallManager | null;

  /** `former`: what the last root has left, of which the phone's half goes on. */
  constructor(
    readonly app: App,
    former?: AppState,
  ) {
    lendFields(this, app.ofPhone);
    Object.assign(this, fieldsOfAccount());
    bindMethods(this, Object);
    this.state = former
      ? // What came from another app may well wait for the next sign-in.
        { ...former, ...stateOfAccount(), shareToContacts: former.sharedContent.length > 0 }
      : firstState(applyAccountSettingDefaults(), darkMode.isDark());
    registerApp(this);
    this.callKeeper = new CallManager(this);
    this.signOut = former !== undefined;
    if (former) return;
    this._armHeadsetRedial();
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
    if (changed || drawn) this.app.setState({}, drawn && (() => this.unmounted || drawn()));
  }

  forceUpdate(): void {
    if (!this.unmounted) this.app.setState({});
  }
}
addOperations(Nuvra, groups);
