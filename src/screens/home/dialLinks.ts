import { timestampedLog } from '../../foundation/log';
import { homeOperations } from './homeOperations';
import { dialledNumber } from './homeTargets';

/** Addresses that a link from outside puts into the dial field. */
export const dialLinks = homeOperations({
  /** An open chat closes first, and empties the field as it goes: the address comes in after that. */
  _takeDialLink(how = 'prefill'): void {
    const { dialUriSignal, onDialUriConsumed, pstnRules, selectContact, selectedContact } = this.props;
    if (!dialUriSignal || dialUriSignal.id === this._takenDialLink) return;
    if (selectedContact) return selectContact(null);
    const { id, raw, uri } = dialUriSignal;
    this._takenDialLink = id;
    const text = dialledNumber(raw || uri, pstnRules);
    timestampedLog(`[dial-link] ReadyBox ${how}:`, text, `(raw ${raw}) pstnRules=`, pstnRules);
    this.setState({ targetUri: text, linkedUri: text, chat: false });
    onDialUriConsumed(id);
  },

  /** The rules of the user's country may come after the link. An address that the user has edited is left alone. */
  _followPstnRules(): void {
    const { linkedUri, targetUri } = this.state;
    if (!linkedUri || linkedUri !== targetUri) return;
    const { pstnRules } = this.props;
    const text = dialledNumber(linkedUri, pstnRules);
    if (text === linkedUri) return;
    timestampedLog(
      '[dial-link] [pstn] trunk 0 dropped after rules loaded:',
      linkedUri,
      '->',
      text,
      'pstnRules=',
      pstnRules,
    );
    this.setState({ targetUri: text, linkedUri: text });
  },
});
