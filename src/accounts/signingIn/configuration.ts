import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import { recordOf, textOf } from '../../foundation/outsideInput';
import type { AccountsState } from '../state';
import type { ConfigurationFile } from './configurationFile';
import { configuredState, findMissingField } from './configurationRules';

export const configuration = operations({
  /** Puts a configuration into effect. False when it is unreadable or incomplete: then nothing changes. */
  initConfiguration(text: string, origin: 'storage' | 'cache' | 'url'): boolean {
    const given = parse(text);
    const missing = findMissingField(given);
    if (missing) {
      console.log('initConfiguration missing', missing);
      return false;
    }
    timestampedLog('[config] applying the configuration from', origin);
    const { wsUrl } = this.state;
    const configured = configuredState(given, this.state);
    const { addressBookServer, temporaryCallLinks } = configured;
    const contactsStay = addressBookServer ? '' : ' (contacts stay local, no XCAP operations)';
    timestampedLog(`[config] addressBookServer = ${addressBookServer}${contactsStay}`);
    timestampedLog('[config] temporaryCallLinks =', temporaryCallLinks);
    this.setState({
      ...(configured as AccountsState),
      serverIsValid: true,
      NuvraServerDiscovery: false,
      NuvraServerDiscoveryResult: 'ready',
    });
    if (this.unmounted) return true;

    // Another address brings a connection by itself. Under the same one, the last may have been closed.
    if (wsUrl === this.state.wsUrl) this.connectToNuvraServer(false, 'configuration');
    this.applySipBridgeDomain(textOf(recordOf(given.conference)['sipBridge']));
    void this.refreshAccountInfo().catch(() => undefined);
    return true;
  },

  /** The bridge through which SIP phones reach a conference. */
  applySipBridgeDomain(domain: string | null): void {
    void this.setAccountSetting('conference.sipBridge', domain || null);
  },
});

function parse(text: string): ConfigurationFile {
  try {
    return recordOf(JSON.parse(text));
  } catch {
    return {};
  }
}
