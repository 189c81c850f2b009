import { Component, createRef, type ReactNode } from 'react';
import { addOperations, bindMethods, type None, type Together, type Twice } from '../../foundation/assemble';
import { Belongings } from '../../foundation/belongings';
import { phone } from '../../platform/phone';
import type { AudioRecorder } from '../chat/audio/AudioRecorder';
import { dialLinks } from './dialLinks';
import { followingProps } from './followingProps';
import { HomeLayout } from './HomeLayout';
import { keyWarning } from './keyWarning';
import { pickedContacts } from './pickedContacts';
import { firstReadyBoxState, type HomeView, type ReadyBoxState, type SessionButtons } from './readyBoxState';
import type { ReadyBoxProps } from './route';
import { searching } from './searching';
import { starting } from './starting';
import { voiceMemos } from './voiceMemos';

const groups = [dialLinks, followingProps, keyWarning, pickedContacts, searching, starting, voiceMemos] as const;
export type DefinedTwice = None<Twice<typeof groups>>;

export interface ReadyBox extends Together<typeof groups> {}

/** The home screen: find a person or type an address, and do something with them. */
export class ReadyBox extends Component<ReadyBoxProps, ReadyBoxState> {
  override state: ReadyBoxState;

  readonly audioRecorderRef = createRef<AudioRecorder>();
  readonly _owned = new Belongings();
  _takenDialLink: string | null = null;
  _unifiedSearchAbLoadKicked = false;
  _cancelNoPrivateKeyWarning = (): void => undefined;
  _reportedSessionButtons: SessionButtons | null = null;

  constructor(props: ReadyBoxProps) {
    super(props);
    bindMethods(this, Component);
    this.state = firstReadyBoxState(props);
  }

  /** All that decides what is shown. */
  get view(): HomeView {
    return { ...this.props, ...this.state };
  }

  override componentDidMount(): void {
    this._owned.add(phone.app.onBack(this.backPressed));
    this._owned.add(phone.app.onState((state) => state === 'active' && void this._refreshMicPermission()));
    void this._refreshMicPermission();
    this._listenToMessageAudio();
    this._takeDialLink('seeded on mount');
    this.props.onContactsFilterChange(this.state.contactsFilter); // a call may have taken the user out of a folder
    this._reportSessionButtons();
  }

  override componentDidUpdate(before: ReadyBoxProps, { contactsFilter }: ReadyBoxState): void {
    if (before !== this.props) this._reconcileProps(before);
    this._takeDialLink();
    this._followPstnRules();
    this._followContactAndModes(before);
    this._syncNoPrivateKeyWarning(before);
    if (contactsFilter !== this.state.contactsFilter) this.props.onContactsFilterChange(this.state.contactsFilter);
    this._reportSessionButtons();
  }

  override componentWillUnmount(): void {
    this._owned.release();
  }

  override render(): ReactNode {
    return <HomeLayout home={this} />;
  }
}
addOperations(ReadyBox, groups);
