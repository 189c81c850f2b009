import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import {
  type ConfigurationFile,
  downloadConfigurationFile,
  findConfigurationUrl,
  NoConfiguration,
  noServer,
} from './configurationFile';

interface LookupOptions {
  /** Only finds out whether the server could be used. */
  checkOnly?: boolean;
  /** The user insists on this domain. */
  force?: boolean;
}

const marks = ({ checkOnly, force }: LookupOptions): string[] => [
  ...(checkOnly ? ['(checkOnly)'] : []),
  ...(force ? ['(force)'] : []),
];

/** Finds the server of a domain. How it went stands in the state: nobody gets an error. */
export const discovery = operations({
  async lookupNuvraServer(domain: string, checkOnly = false, force = false): Promise<void> {
    const options = { checkOnly, force };
    timestampedLog('[config] discovery start for', domain, ...marks(options));
    if (checkOnly && domain === this.state.nuvraDomain) {
      timestampedLog('[config] discovery skipped, same domain', domain);
      return;
    }
    this._serverLooks += 1;
    if (!checkOnly) this._serverChoices += 1;
    this._leaveTestConnection();
    const isOvertaken = watchServerChoices(this, checkOnly);
    await this._loadKnownConfigurations();
    if (isOvertaken()) return;
    if (domain !== this.state.nuvraDomain) leaveDomain(this);
    this.setState({ NuvraServerDiscovery: true, NuvraServerDiscoveryResult: null, NuvraServerStatus: '' });

    const url = await findConfigurationUrl(domain).catch((error: Error) => error);
    if (isOvertaken()) return;
    if (url instanceof Error) return discoveryFailed(this, domain, url, options);
    if (checkOnly) this.setState({ serverIsValid: true });
    // Another domain's comes into force with its file: a refresh in between would take it for the present one's.
    else if (domain === this.state.nuvraDomain) this.setState({ configurationUrl: url });
    await this.downloadNuvraConfiguration(domain, url, options);
  },

  /** Answers the file, unless it is of no use or another server has been chosen meanwhile. */
  async downloadNuvraConfiguration(
    domain: string,
    url: string,
    options: LookupOptions = {},
  ): Promise<ConfigurationFile | undefined> {
    const isOvertaken = watchServerChoices(this, options.checkOnly);
    timestampedLog('[config] downloading', url, 'for', domain, ...marks(options));
    this.setState({ configurationJson: null });
    const file = await downloadConfigurationFile(domain, url).catch((error: Error) => error);
    if (isOvertaken()) return undefined;
    if (file instanceof Error) {
      await discoveryFailed(this, domain, file, options);
      return undefined;
    }
    if (options.checkOnly) {
      testServer(this, file);
      return undefined;
    }
    if (!(await this._useConfiguration(domain, file))) await discoveryFailed(this, domain, noServer(), options);
    return file;
  },

  resetNuvraServerStatus(): void {
    this.setState({ NuvraServerDiscovery: false, NuvraServerDiscoveryResult: '', NuvraServerStatus: '' });
  },
});

/** Tells whether what is found still counts: a check ends with the next look, all else only with the next choice. */
function watchServerChoices(root: Nuvra, checkOnly = false): () => boolean {
  const { _serverChoices: choices, _serverLooks: looks } = root;
  return () => choices !== root._serverChoices || (checkOnly && looks !== root._serverLooks);
}

function leaveDomain(root: Nuvra): void {
  timestampedLog('[config] domain changed, clearing account state');
  root._leaveServer('domain changed');
  root.setState({ registrationState: null, registrationKeepalive: false });
}

/** Whether it answers is told by the test connection. */
function testServer(root: Nuvra, file: ConfigurationFile): void {
  const testConnectionUrl = String(file.wsServer);
  timestampedLog('[config] check-only fetch ok, testing wsServer', testConnectionUrl);
  root.setState({ configurationJson: JSON.stringify(file), testConnectionUrl });
  root.testConnectionToNuvraServer(testConnectionUrl);
}

async function discoveryFailed(
  root: Nuvra,
  domain: string,
  error: Error,
  { checkOnly, force }: LookupOptions,
): Promise<void> {
  timestampedLog('[config] discovery failed:', error.message);
  const { fallsBack, message, result } =
    error instanceof NoConfiguration
      ? error
      : new NoConfiguration(root.state.NuvraServerDiscoveryResult, 'DNS configuration unavailable', 'always');
  root.setState({ NuvraServerDiscovery: false, NuvraServerDiscoveryResult: result, NuvraServerStatus: message });
  const isCovered = fallsBack === 'always' || (fallsBack === 'when forced' && force);
  if (isCovered && !checkOnly) await root.initWithCachedDomain(domain);
}
