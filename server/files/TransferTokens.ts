import { randomBytes } from 'node:crypto';
import type { Device } from '../connections/Switchboard';

/**
 * Lets a registered device upload over HTTP. A device keeps its token when it registers again, so that an upload goes
 * through while the socket comes back; after a restart of the server everybody registers anew.
 */
export class TransferTokens {
  private readonly byDevice = new Map<string, string>();
  private readonly accounts = new Map<string, string>();

  of(device: Device): string {
    const token = this.byDevice.get(keyOf(device)) ?? randomBytes(32).toString('base64url');
    this.byDevice.set(keyOf(device), token);
    this.accounts.set(token, device.account);
    return token;
  }

  accountOf(token: string): string | null {
    return this.accounts.get(token) ?? null;
  }

  revoke(device: Device): void {
    const token = this.byDevice.get(keyOf(device));
    if (token) this.accounts.delete(token);
    this.byDevice.delete(keyOf(device));
  }
}

const keyOf = ({ account, id }: Device): string => `${account} ${id}`;
