import { routerHistory } from '../../foundation/routerHistory';
import type { Draft } from '../../messaging/fields';
import { CAPTION_PLACEHOLDER, type PickedFiles, removePicked } from './attaching';
import { chatOperations } from './chatOperations';
import { nothingWritten } from './chatState';

/** What is being written belongs to the conversation: it outlasts the screen, which draws a copy of it. */
export const drafts = chatOperations({
  get _draft(): Draft {
    return this.props.drafts.get(this._draftKey) ?? nothingWritten;
  },

  get _draftKey(): string {
    return this.props.selectedContact?.uri.toLowerCase() ?? '';
  },

  /**
   * Nothing else changes it. At each letter, since the next screen may be built before this one goes; and also after that,
   * when a text could not be stored or its pictures have left.
   */
  _write(change: Partial<Draft>): void {
    const draft = { ...this._draft, ...change };
    this.props.drafts.set(this._draftKey, draft);
    this.setState(draft);
  },

  /** A call gives back what it interrupts; whoever looks elsewhere thinks better of what was picked. */
  _leaveDraft(): void {
    const { fullSize, message, sharingAssets, sharingMessages } = this.state;
    if (this._sharing === sharingMessages) return; // they are on their way
    const interrupted = { fullSize, message, sharingAssets, sharingMessages };
    // The screen of a call is often there before the call itself.
    const isForCall = this.props.call ?? ['/call', '/conference'].includes(routerHistory.path);
    if (isForCall) this.props.drafts.set(this._draftKey, { ...this._draft, interrupted });
    else removePicked(sharingAssets);
  },

  /** The same for what is chosen or taken once the screen has gone: the library and the camera stay open above it. */
  _leavePicked(picked: PickedFiles): void {
    const { interrupted } = this._draft;
    if (!interrupted) return removePicked(picked.sharingAssets);
    this.props.drafts.set(this._draftKey, { ...this._draft, interrupted: { ...interrupted, ...picked } });
  },

  _resumeDraft(): void {
    const { interrupted, ...draft } = this._draft;
    if (!interrupted) return;
    this.props.drafts.set(this._draftKey, draft);
    this.setState(interrupted);
    if (interrupted.sharingMessages.length === 0) return;
    this.props.contactStartShare();
    this.setState({ placeholder: CAPTION_PLACEHOLDER });
  },

  /** The screen before this one may have settled something, and an answer ends with the message that it was for. */
  _followDraft(): void {
    const { replyingTo, text } = this._draft;
    if (replyingTo !== this.state.replyingTo || text !== this.state.text) this.setState({ replyingTo, text });
  },
});
