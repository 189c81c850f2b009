import { homeOperations } from './homeOperations';
import type { ReadyBoxProps } from './route';

/** A key that is just being imported needs no warning. */
const WARN_AFTER_MS = 600;

/** Without a private key on this phone, the user can't read what he is sent. */
const lacksPrivateKey = (props: ReadyBoxProps): boolean =>
  !props.showImportPrivateKeyModal &&
  !props.contactsSyncing &&
  !props.generatingKey &&
  props.keyEscrowChecked &&
  props.keyStatus.existsLocal === false;

export const keyWarning = homeOperations({
  _syncNoPrivateKeyWarning(before: ReadyBoxProps): void {
    const isDue = lacksPrivateKey(this.props);
    if (isDue === lacksPrivateKey(before)) return;
    this._cancelNoPrivateKeyWarning();
    if (isDue)
      this._cancelNoPrivateKeyWarning = this._owned.after(WARN_AFTER_MS, () =>
        this.setState({ showNoPrivateKeyWarning: true }),
      );
    else this.setState({ showNoPrivateKeyWarning: false });
  },
});
