import { Component, type ReactNode } from 'react';
import { accountOperations } from '../accounts';
import { addressBookOperations } from '../addressbook';
import { callOperations } from '../calls';
import { CallManager } from '../calls/CallManager';
import { conferenceOperations } from '../conference';
import { contactOperations } from '../contacts';
import { diagnosticsOperations } from '../diagnostics';
import { addOperations, bindMethods, type None, type Together, type Twice } from '../foundation/assemble';
import { applyAccountSettingDefaults } from '../foundation/settingsDefaults';
import { keyOperations } from '../keys';
import { messagingOperations } from '../messaging';
import { phone } from '../platform/phone';
import { pushOperations } from '../push';
import { syncOperations } from '../sync';
import { transferOperations } from '../transfer';
import { coreOperations } from '.';
import { firstFields, type RootFields } from './fields';
import { pendingOperations } from './pending';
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
  ...keyOperations,
  ...messagingOperations,
  ...pushOperations,
  ...syncOperations,
  ...transferOperations,
  ...pendingOperations,
] as const;
export type DefinedTwice = None<Twice<typeof groups>>;

export interface Nuvra extends Together<typeof groups>, RootFields {}

/** The one root object: it owns the state, and its operations live in the folders that they belong to. */
export class Nuvra extends Component<object, AppState> {
  override state: AppState;

  constructor(props: object) {
    super(props);
    Object.assign(this, firstFields());
    bindMethods(this, Component);
    this.state = firstState(applyAccountSettingDefaults(), darkMode.isDark());
    registerApp(this);
    this.callKeeper = new CallManager(this);
    this._armHeadsetRedial();
    this.state = { ...this.state, ...this._launchedChat() }; // for the first drawing
  }

  override componentDidMount(): void {
    this.onInsetsChange(phone.window.insets());
    void this._startUp();
  }

  override componentDidUpdate(_props: object, before: AppState): void {
    this.onInsetsChange(phone.window.insets());
    this._react(before);
  }

  override componentWillUnmount(): void {
    this._tearDown();
  }

  override render(): ReactNode {
    return this._draw();
  }
}
addOperations(Nuvra, groups);
