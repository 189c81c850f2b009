import { randomBytes } from 'node:crypto';

/** Under such an address somebody without an account calls. */
export const newGuest = (host: string): string =>
  `${randomBytes(8).toString('hex')}@guest.${host.slice(host.indexOf('@') + 1)}`;

export const isGuest = (address: string): boolean => address.includes('@guest.');
