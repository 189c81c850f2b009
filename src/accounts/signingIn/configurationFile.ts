import { timestampedLog } from '../../foundation/log';
import { listOf, recordOf, textOf, type Unread } from '../../foundation/outsideInput';
import { phone } from '../../platform/phone';
import { fetchWithTimeout } from '../fetchWithTimeout';
import type { ServerDiscoveryResult } from '../state';
import type { ServerConfiguration } from './serverConfiguration';

const DNS_TIMEOUT_MS = 6000;
const DOWNLOAD_TIMEOUT_MS = 8000;

/** A file as a server gave it, and where it came from. */
export type ConfigurationFile = Unread<ServerConfiguration>;

/** Why a discovery ended without a file. */
export class NoConfiguration extends Error {
  constructor(
    readonly result: ServerDiscoveryResult,
    /** What the user reads. */
    status: string,
    /** Whether the file that worked before is used instead. */
    readonly fallsBack: 'always' | 'when forced' | 'never',
  ) {
    super(status);
  }
}

/** Where a domain says that its configuration is. Two services are asked at once, and the first that answers counts. */
export async function findConfigurationUrl(domain: string): Promise<string> {
  const query = `name=${encodeURIComponent(`_nuvraserver.${domain}`)}&type=TXT`;
  const { dnsLookupPage, dnsResolver } = phone.deployment;
  const services = [`${dnsResolver}/resolve?${query}`, `${dnsLookupPage}/dnslookup.php?${query}`];
  timestampedLog('[config] DNS query', ...services);
  const ask = async (url: string): Promise<unknown> => (await fetchWithTimeout(url, DNS_TIMEOUT_MS)).json();
  const answer = await Promise.any(services.map(ask)).catch(() => {
    throw new NoConfiguration('noDNSrecord', 'No DNS TXT record', 'always');
  });
  const url = onlyText(answer);
  timestampedLog('[config] DNS resolved', url ?? '(none)');
  if (url) return url;
  throw new NoConfiguration('noDNSrecord', 'No DNS TXT record', 'never');
}

/** The text of a TXT record comes in quotes. */
export function onlyText(dnsAnswer: unknown): string | null {
  const [first, ...more] = listOf(recordOf(dnsAnswer)['Answer']);
  const text = textOf(recordOf(first)['data']);
  return text && more.length === 0 ? text.replace(/^"|"$/g, '') || null : null;
}

export async function downloadConfigurationFile(domain: string, url: string): Promise<ConfigurationFile> {
  const answer = await fetchWithTimeout(url, DOWNLOAD_TIMEOUT_MS);
  if (answer.status < 200 || answer.status > 299) {
    throw new NoConfiguration('noJson', `No config for ${domain}`, 'always');
  }
  const file: ConfigurationFile = recordOf(answer.json());
  if (!textOf(file.wsServer)) throw noServer();
  return { ...file, nuvraDomain: domain, configurationUrl: url };
}

export const noServer = (): NoConfiguration => new NoConfiguration('noWsServer', 'No server available', 'when forced');
