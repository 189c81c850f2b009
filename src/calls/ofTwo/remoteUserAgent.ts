import type { Header } from '../../nuvrartc/types';
import { USER_AGENT_HEADER_NAME } from './callHeaders';

/** What a call tells about the program at its other end. */
export interface PeerTraces {
  headers: readonly Header[] | null | undefined;
  /** Session descriptions; the peer's own comes first. */
  descriptions: readonly (string | null | undefined)[];
}

/** The peer's program as it calls itself, else as its session is named. */
export function findRemoteUserAgent({ headers, descriptions }: PeerTraces): string | null {
  const wanted = USER_AGENT_HEADER_NAME.toLowerCase();
  const named = headers?.find(({ name, value }) => name.toLowerCase() === wanted && value.trim());
  return named?.value.trim() ?? descriptions.map(sessionName).find(Boolean) ?? null;
}

/** Not every name tells something: servers in between write their own, and "-" stands for none. */
function sessionName(description: string | null | undefined): string | null {
  const name = description?.match(/^s=(.*)$/m)?.[1]?.trim();
  return !name || name === '-' || /^janus/i.test(name) ? null : name;
}
