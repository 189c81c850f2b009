import { operations } from '../core/operations';
import type { AppState } from '../core/state';
import { domainOf } from '../foundation/addressParts';
import { timestampedLog } from '../foundation/log';
import { create, type UriRules } from '../foundation/uriRules';
import type { Contact } from './contact';

/** How the signed-in account writes addresses: one object, which follows its server and settings by itself. */
export const addressRules = operations({
  get _abRules(): UriRules {
    if (this._madeAddressRules) return this._madeAddressRules;
    const state = (): Pick<AppState, 'accountId' | 'defaultDomain' | 'defaultConferenceDomain'> => this.state;
    const pstnRules = this.getEffectivePstnRules;
    this._madeAddressRules = create({
      get defaultDomain() {
        return domainOf(state().accountId) || state().defaultDomain; // a server may serve several domains
      },
      get defaultConferenceDomain() {
        return state().defaultConferenceDomain;
      },
      get pstnRules() {
        return pstnRules();
      },
      areApart: this._abAreApart,
      onPstnCanon: this._abLogPstnCanon,
    });
    return this._madeAddressRules;
  },

  _abLogPstnCanon(written: string, canonical: string): void {
    const forms = `"${written}" -> "${canonical}"`;
    if (this._loggedPstnForms.has(forms)) return;
    this._loggedPstnForms.add(forms);
    timestampedLog('[ab] [pstn] canonical', forms);
  },

  /** Whether a display name only repeats its address. */
  _abNameIsEcho(name: string, address: string): boolean {
    return this._abRules.nameIsEcho(name, address);
  },

  /** The other written forms of a telephone address. */
  _phoneNumberVariants(address: string): string[] {
    return this._abRules.phoneNumberVariants(address);
  },

  /** Everything under which messages of the contact may be stored: a telephone number in all its forms. */
  getAllContactUris({ uri, uris }: Pick<Contact, 'uri' | 'uris'>): string[] {
    const addresses = [uri, ...uris].filter(Boolean);
    return [...new Set([...addresses, ...addresses.flatMap(this._abRules.phoneNumberVariants)])];
  },

  /** The one form under which an address is stored. */
  _abStoredUri(address: string): string {
    return this._abRules.canonicalPstn(address) || address.trim();
  },
});
