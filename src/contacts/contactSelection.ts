import { operations } from '../core/operations';
import { phone } from '../platform/phone';
import type { Contact } from './contact';

/** Choosing several contacts at once, and showing which one a merge would keep. */
export const contactSelection = operations({
  enterContactSelectMode(contact: Contact): void {
    phone.keyboard.dismiss();
    this.setState({ contactSelectMode: true });
    if (contact.uri) this.updateSelection(contact.uri);
  },

  enterContactSelectModeAll(addresses: string[] = []): void {
    phone.keyboard.dismiss();
    this.setState({ contactSelectMode: true, selectedContacts: [...addresses] });
  },

  exitContactSelectMode(): void {
    this.setState({ contactSelectMode: false, selectedContacts: [], mergeKeeperId: null });
  },

  updateSelection(address: string): void {
    this.setState(
      ({ mergeKeeperId, selectedContacts }) => {
        const others = selectedContacts.filter((selected) => selected !== address);
        const selection = others.length < selectedContacts.length ? others : [...selectedContacts, address];
        return { selectedContacts: selection, mergeKeeperId: selection.length < 2 ? null : mergeKeeperId };
      },
      () => void this._previewMerge(),
    );
  },
});
