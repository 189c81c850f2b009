import type { StorageAnswer, StoreKeyRequest } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import type { SealedKeys } from './sealedKeys';

const AFTER_FAILURE_MS = 30_000;

/** "invalid": something is there, but no keys. "unsupported": the server keeps nothing for accounts. */
export type EscrowState = 'unknown' | 'present' | 'absent' | 'invalid' | 'unsupported';

/** What the phone knows of the private key that the server keeps for the account's next phone. */
export interface Escrow {
  readonly state: EscrowState;
  readonly keys: SealedKeys | null;
  readonly etag: string | null;
  /** Another device has just written it. */
  readonly isNews: boolean;
}

export interface KeyTransport {
  isRegistered(): boolean;
  /** Null when the server keeps nothing for accounts. */
  fetch(etag: string | null): Promise<StorageAnswer | null>;
  store(request: StoreKeyRequest): Promise<StorageAnswer>;
}

export interface KeyStoreOptions {
  transport: KeyTransport;
  deviceId: string;
  deviceName: string;
  log(...values: unknown[]): void;
  /** After each fetch that the server has answered. */
  fetched(): void;
}

const unseen: Escrow = { state: 'unknown', keys: null, etag: null, isNews: false };

/** The one copy that all phones of an account share. Nobody overwrites what they have not seen. */
export class KeyStore {
  private held = unseen;
  /** Another object after each change of the account: what was asked for the one before is dropped. */
  private bound: { readonly account: string | null } = { account: null };
  private fetching: Promise<EscrowState> | null = null;
  private hasChanged = false;
  private retry: number | null = null;

  constructor(private readonly options: KeyStoreOptions) {}

  get escrow(): Escrow {
    return this.held;
  }

  get known(): boolean {
    return this.held.state !== 'unknown';
  }

  setAccount(account: string | null): void {
    if (account === this.bound.account) return;
    this.bound = { account };
    this.held = unseen;
    this.fetching = null;
    this.hasChanged = false;
    phone.timers.cancel(this.retry);
  }

  /** One at a time: whoever asks meanwhile gets the same answer. */
  fetch(reason: string): Promise<EscrowState> {
    if (this.bound.account === null) return Promise.resolve('unknown');
    this.fetching ??= this.fetchUntilCurrent(reason);
    return this.fetching;
  }

  /** Whether the notice says that another device has changed the key. Then it is on its way here already. */
  handleChanged(content: string): boolean {
    if (!isKeyChange(content, this.options.deviceId)) return false;
    this.hasChanged = true;
    void this.fetch('changed on another device');
    return true;
  }

  /** False when another device was quicker; what it has left there is known by then. */
  async store(keys: SealedKeys): Promise<boolean> {
    const { bound, held, options } = this;
    const { deviceId, deviceName, transport } = options;
    const answer = await transport.store({
      data: encodeEscrow(keys, deviceName),
      contentType: 'application/json',
      deviceId,
      deviceName,
      ...(held.etag === null ? { ifNoneMatch: '*' } : { ifMatch: held.etag }),
    });
    if (bound !== this.bound) return true;
    if (answer.code === 412) {
      this.hasChanged = true;
      await this.fetch('another device was quicker');
      return false;
    }
    if (answer.code !== 200 && answer.code !== 201) throw refusal(answer);
    this.held = { state: 'present', keys, etag: answer.etag ?? null, isNews: false };
    return true;
  }

  private async fetchUntilCurrent(reason: string): Promise<EscrowState> {
    const { bound, options } = this;
    phone.timers.cancel(this.retry);
    let isAnswered: boolean;
    do {
      isAnswered = await this.fetchOnce(reason);
      if (bound !== this.bound) return 'unknown';
    } while (isAnswered && this.hasChanged);
    this.fetching = null;
    options.log('[keys] escrow:', this.held.state, `(${reason})`);
    if (!isAnswered) this.fetchAgainLater();
    else options.fetched();
    return this.held.state;
  }

  private async fetchOnce(reason: string): Promise<boolean> {
    const { bound, held, options } = this;
    const isNews = this.hasChanged;
    this.hasChanged = false;
    try {
      const answer = await options.transport.fetch(held.etag);
      if (bound === this.bound) this.held = escrowAfter(held, answer, isNews);
      return true;
    } catch (error) {
      options.log('[keys] escrow not fetched:', reason, (error as Error).message);
      if (bound === this.bound) this.hasChanged ||= isNews;
      return false;
    }
  }

  private fetchAgainLater(): void {
    this.retry = phone.timers.after(AFTER_FAILURE_MS, () => {
      if (this.options.transport.isRegistered()) void this.fetch('again after a failure');
      else this.fetchAgainLater();
    });
  }
}

function escrowAfter(before: Escrow, answer: StorageAnswer | null, isNews: boolean): Escrow {
  if (!answer) return { ...unseen, state: 'unsupported' };
  if (answer.code === 304) return { ...before, isNews: before.isNews || isNews };
  if (answer.code === 404) return { ...unseen, state: 'absent' };
  if (answer.code !== 200) throw refusal(answer);
  const keys = decodeEscrow(answer.data ?? '');
  return { state: keys ? 'present' : 'invalid', keys, etag: answer.etag ?? null, isNews };
}

const refusal = ({ code, error = '' }: StorageAnswer): Error =>
  new Error(`The server answered ${code} ${error}`.trim());

function encodeEscrow({ public: publicKey, sealed }: SealedKeys, device: string): string {
  const record = { private_key: sealed, public_key: publicKey, device, timestamp: new Date().toISOString() };
  return phone.crypto.toBase64(new TextEncoder().encode(JSON.stringify(record)));
}

function decodeEscrow(data: string): SealedKeys | null {
  const record = parseRecord(() => new TextDecoder().decode(phone.crypto.fromBase64(data)));
  const { private_key: sealed, public_key: publicKey } = record;
  return typeof sealed === 'string' && typeof publicKey === 'string' ? { public: publicKey, sealed } : null;
}

function isKeyChange(content: string, ownDevice: string): boolean {
  const { namespace, id, device_id } = parseRecord(() => content);
  return namespace === 'keys' && id === 'pgp-private' && device_id !== ownDevice;
}

/** Nothing in it when the text is no JSON object. */
function parseRecord(read: () => string): Record<string, unknown> {
  try {
    return Object(JSON.parse(read())) as Record<string, unknown>;
  } catch {
    return {};
  }
}
