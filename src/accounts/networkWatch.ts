import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { NetworkState } from '../platform/network';
import { phone } from '../platform/phone';

/** Follows the phone's network, and fetches the configuration again when it may have changed. */
export const networkWatch = operations({
  startWatchingNetwork(): void {
    if (this._watchesNetwork) return;
    this._watchesNetwork = true;
    const { app } = this;
    app.owned.add(phone.network.onState((state) => app.tell((root) => root._networkChanged(state))));
  },

  _networkChanged({ connected, internetReachable, type }: NetworkState): void {
    const isBack = connected && this._wasConnected === false;
    this._wasConnected = connected;
    this._netReachable = connected && internetReachable;
    if (type === 'wifi') {
      this.setState({ connectivity: 'wifi' });
      this.onWifi();
    } else if (type === 'cellular') {
      this.setState({ connectivity: 'mobile' });
      this.onMobile();
    }
    if (!isBack) return;
    this.state.connection?.reconnect(); // its own next try may be half a minute away
    if (this._lookElsewhereAgain) this._lookElsewhereAgain();
    else void this.maybeRetryServerConfiguration('network-restored');
    this._forceReconnectForShares('network-restored');
  },

  /** A configuration without test numbers is the one that the app was built with. */
  async maybeRetryServerConfiguration(reason: string): Promise<void> {
    const { configurationUrl, defaultDomain, testNumbers } = this.state;
    if (testNumbers.length > 0 || !configurationUrl || !defaultDomain) return;
    await downloadOnce(this, defaultDomain, configurationUrl, `retry triggered (reason: ${reason})`);
  },

  async refreshServerConfiguration(reason: string): Promise<void> {
    const { configurationUrl, defaultDomain, nuvraDomain } = this.state;
    const domain = nuvraDomain || defaultDomain;
    if (!domain) return;
    const url = configurationUrl || `https://${domain}/nuvra-config.json`;
    await downloadOnce(this, domain, url, `sign-in refresh (reason: ${reason})`);
  },
});

async function downloadOnce(root: Nuvra, domain: string, url: string, why: string): Promise<void> {
  if (root._configRetryInFlight) return;
  root._configRetryInFlight = true;
  timestampedLog('[config]', why, url);
  try {
    await root.downloadNuvraConfiguration(domain, url);
  } finally {
    root._configRetryInFlight = false;
  }
}
