import type { ConnectionState } from '../../nuvrartc/types';

/** A code holds the domain itself or any web address on it. */
export function domainFromCode(text: string): string {
  const bare = text.replace(/^https?:\/\//, '');
  return (URL.canParse(text) && new URL(text).hostname) || bare;
}

/** The servers known on this phone, the chosen one first. */
export const serversToChoose = (known: string[], chosen: string): string[] => [
  ...known.filter((domain) => domain === chosen),
  ...known.filter((domain) => domain !== chosen),
];

export interface ServerState {
  connectionState: ConnectionState | null;
  isDiscovering: boolean;
  /** What the discovery says of itself, or an empty text. */
  discoveryStatus: string;
}

/** One line on the server that the app talks to. */
export function describeServer({ connectionState, isDiscovering, discoveryStatus }: ServerState): string {
  if (connectionState !== 'ready' && discoveryStatus) return discoveryStatus;
  return isDiscovering ? 'Discovering...' : `Server is ${connectionState ?? 'connecting'}`;
}
