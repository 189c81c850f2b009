import type { Contact } from '../contacts/contact';
import { hasTag } from '../contacts/contactTags';
import { isSameAddress } from '../contacts/conversationRows';
import { tellNative } from '../core/nativeModules';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';

type Tags = readonly string[] | string;
type Known = Pick<Contact, 'deletedTimestamp' | 'name' | 'tags' | 'uri'>;

/** Some callers have all tags in one text. */
export function passesDnd(tags: Tags): boolean {
  const person = { tags: typeof tags === 'string' ? tags.split(',') : tags };
  return hasTag(person, 'bypassdnd') && !hasTag(person, 'blocked');
}

/**
 * iOS shows pushes by itself, also while the app is closed. So that it can name their senders, and knows whom
 * do-not-disturb lets through, it has copies of what the app knows.
 */
export const nativeCopies = operations({
  updateDisplayNameInNativeMap(address: string, name: string): void {
    const { APNSTokenModule } = this._modules;
    if (address && APNSTokenModule)
      tellNative('setContactDisplayName', () =>
        APNSTokenModule.setContactDisplayName(address.toLowerCase(), name || ''),
      );
  },

  syncDisplayNamesToNative(contacts: readonly Known[]): void {
    const { APNSTokenModule } = this._modules;
    if (!APNSTokenModule) return;
    const named = contacts.filter(({ name, uri }) => uri && name && name !== uri);
    const names = Object.fromEntries(named.map(({ name, uri }) => [uri.toLowerCase(), name]));
    tellNative('syncContactDisplayNames', () => APNSTokenModule.syncContactDisplayNames(names));
    timestampedLog('[push] names known to the phone:', named.length);
  },

  updateBypassDndInNativeMap(address: string, tags: Tags): void {
    const { APNSTokenModule } = this._modules;
    if (!address || !APNSTokenModule) return;
    const known = this.lookupContact(address); // somebody deleted may only have listed it
    const isDeleted = Boolean(known?.deletedTimestamp) && isSameAddress(known!.uri, address);
    const passes = passesDnd(tags) && !isDeleted;
    tellNative('setContactBypassDnd', () => APNSTokenModule.setContactBypassDnd(address.toLowerCase(), passes));
  },

  syncBypassDndToNative(contacts: readonly Known[]): void {
    const { APNSTokenModule } = this._modules;
    if (!APNSTokenModule) return;
    const listed = contacts.filter(({ deletedTimestamp, uri }) => uri && !deletedTimestamp);
    const passing = listed.filter(({ tags }) => passesDnd(tags)).map(({ uri }) => uri.toLowerCase());
    tellNative('syncContactBypassDnd', () => APNSTokenModule.syncContactBypassDnd(passing));
    timestampedLog('[push] contacts that pass do-not-disturb:', passing.length);
  },

  /** Without a flag, as the account has it set. */
  syncAppDndToNative(flag?: boolean): void {
    const isOn = flag ?? Boolean(this.state.accountSetting['privacy']?.['dnd']);
    tellNative('setAppDnd', () => this._modules.APNSTokenModule?.setAppDnd(isOn));
  },
});
