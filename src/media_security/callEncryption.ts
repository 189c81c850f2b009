import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isAnonymous } from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';
import { NOT_YET } from '../foundation/notYet';
import type { AccountKeys } from '../keys/state';
import type { Account, Call, EncryptionMode, Header } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { E2EE_BUILD_ID } from '../foundation/constants';
import { peerSupportsZrtpFromHeaders } from './keyMessages';
import { ZrtpSession } from './ZrtpSession';

/** Both phones have agreed on keys by then, or something is wrong. */
const AGREED_WITHIN_MS = 6000;

const modes: readonly string[] = ['sdes', 'zrtp_optional', 'zrtp_mandatory'] satisfies EncryptionMode[];
const isMode = (mode: unknown): mode is EncryptionMode => typeof mode === 'string' && modes.includes(mode);

const note = (call: Call, ...values: unknown[]): void =>
  timestampedLog(`[call] [zrtp] call_id=${call._callId || call.id}`, ...values);

/** Calls between two people whose phones alone can open what is said. Rooms are not sealed. */
export const callEncryption = operations({
  /** For calls with everybody who has no mode of their own. */
  setEncryptionMode(mode: string): void {
    if (!isMode(mode)) return timestampedLog('[zrtp] setEncryptionMode: invalid mode', mode, '— ignoring');
    if (mode !== this._encryptionMode) timestampedLog('[zrtp] encryption mode =', mode);
    this._encryptionMode = mode;
  },

  /** Somebody is called by any of their addresses. */
  _encryptionModeWith(address: string): EncryptionMode {
    const contact = this.lookupContact(address);
    if (contact?.tags.includes('test')) return 'zrtp_optional';
    const own = contact?.localProperties?.encryptionMode;
    return isMode(own) ? own : this._encryptionMode;
  },

  /** Whether the other side is told that this phone can agree on keys. A call keeps the mode in which it is answered. */
  shouldAdvertiseZrtpCapability(address: string, call: Call | null): boolean {
    const mode = this._encryptionModeWith(address);
    if (call) call._encryptionMode = mode;
    return mode !== 'sdes';
  },

  /** From the first ring to the end, whatever the user looks at meanwhile. */
  _sealCall(call: Call): void {
    const { uri } = call.remoteIdentity;
    call._encryptionMode = this._encryptionModeWith(uri);
    if (call.direction === 'incoming') noteCapability(call, call.headers);
    // Asked for while it rings, the key is here when both begin to agree. Nobody becomes a contact by that.
    if (call._encryptionMode !== 'sdes' && this.lookupContact(uri)) void this._knownKeyOf(uri);
    call.on('stateChanged', (_old, state, { headers = [] }) => {
      if (state === 'accepted' && call.direction === 'outgoing') noteCapability(call, headers);
      if (state === 'established') agreeOnKeys(this, call);
      if (state === 'terminated') this.stopZrtpForCall(call);
    });
    call.on('zrtpRs1Update', ({ continuity, device_id, rs1_hex, uri }) => {
      void this._persistZrtpRs1(uri, device_id, rs1_hex, continuity);
    });
    call.on('zrtpRs1Clear', ({ device_id, uri }) => void this._clearZrtpRs1(uri, device_id));
  },

  getZrtpSession(call: Call | null): ZrtpSession | null {
    return (call && this._zrtpSessions.get(call.id)) ?? null;
  },

  /** The caller begins. Answers why not, where the user has to know. */
  async startZrtpForCall(call: Call): Promise<'no-public-key' | null> {
    const { account, keys } = this.state;
    const address = call.remoteIdentity.uri;
    const contact = this.lookupContact(address);
    const peerKey = contact && (await this._publicKeyOf(address));
    if (!contact || typeof peerKey !== 'string') {
      note(call, 'no public key for', address, '— skipping');
      return 'no-public-key';
    }
    if (!account || !keys || call.state !== 'established') return null;
    if (!call._peerSupportsZrtp) {
      note(call, 'peer did not signal X-Nuvra-ZRTP on 200 OK — skipping probe');
      return null;
    }
    if (this._zrtpSessions.has(call.id)) return null;
    const session = openSession(this, {
      call,
      account,
      contact,
      keys,
      role: 'caller',
      peerKey: Promise.resolve(peerKey),
    });
    await session.startProbe();
    return null;
  },

  dispatchIncomingZrtp(
    call: Call,
    account: Account | null,
    contact: Contact | null,
    keys: AccountKeys | null,
    body: string,
  ): void {
    if (call._encryptionMode === 'sdes') return note(call, 'mode=sdes — ignoring incoming key exchange');
    // The answer is signed, and so would tell whose link was called.
    if (isAnonymous(call.remoteIdentity.uri)) return note(call, 'somebody anonymous, with whom no keys are agreed on');
    if (!account) return;
    let session = this.getZrtpSession(call);
    if (!session) {
      // The caller begins: what comes before that belongs to an earlier call.
      if (call.direction === 'outgoing') return note(call, 'a key message before the first of this call');
      if (!contact || call.state === 'terminated') return note(call, 'nobody to agree on keys with');
      const peerKey = this._publicKeyOf(call.remoteIdentity.uri).then(
        (key) => (key === NOT_YET ? null : key),
        () => null,
      );
      session = openSession(this, { call, account, contact, keys, role: 'callee', peerKey });
    }
    void session.handleIncoming(body);
  },

  stopZrtpForCall({ id }: Pick<Call, 'id'>): void {
    this._zrtpSessions.get(id)?.destroy();
    this._zrtpSessions.delete(id);
  },

  /** Phones that seal in different ways hear nothing of each other. */
  _checkSealing(): void {
    const build = phone.webrtc?.getNuvraE2EEBuild();
    if (build === undefined) return;
    if (build === E2EE_BUILD_ID) console.log('[e2ee] the engine seals as expected:', build);
    else console.warn('[e2ee] the engine seals in another way:', build, 'expected', E2EE_BUILD_ID);
  },
});

interface Parties {
  call: Call;
  account: Account;
  contact: Contact;
  keys: AccountKeys | null;
  role: 'caller' | 'callee';
  peerKey: Promise<string | null>;
}

function openSession(root: Nuvra, { keys, ...parties }: Parties): ZrtpSession {
  const { call } = parties;
  const session = new ZrtpSession({
    ...parties,
    privateKey: keys?.private || null,
    localDeviceId: root.deviceId || null,
    videoLimits: () => root._encoderLimits,
    gaveUp: () => root.stopZrtpForCall(call),
  });
  root._zrtpSessions.set(call.id, session);
  return session;
}

function noteCapability(call: Call, headers: readonly Header[]): void {
  const capability = peerSupportsZrtpFromHeaders(headers);
  if (capability) call._peerSupportsZrtp = capability;
}

/** The user may insist on keys: then they hear when there are none, whoever has called. */
function agreeOnKeys(root: Nuvra, call: Call): void {
  if (call._encryptionMode === 'sdes') return note(call, 'mode=sdes — no end-to-end encryption requested');
  let reason: 'no-public-key' | 'timeout' = 'timeout';
  if (call._encryptionMode === 'zrtp_mandatory') {
    const stopWaiting = root._session.after(AGREED_WITHIN_MS, () => failMandatory(root, call, reason));
    call.on('zrtpStateChanged', (state) => state === 'key-agreed' && stopWaiting());
    call.on('stateChanged', (_old, state) => state === 'terminated' && stopWaiting());
  }
  if (call.direction !== 'outgoing') return;
  root.startZrtpForCall(call).then(
    (why) => (reason = why ?? reason),
    (error: unknown) => note(call, 'the call goes on without keys of its own:', error),
  );
}

function failMandatory(root: Nuvra, call: Call, reason: string): void {
  const state = root.getZrtpSession(call)?.state ?? 'none';
  const detail =
    reason === 'timeout'
      ? `handshake did not reach key-agreed within ${AGREED_WITHIN_MS}ms (state=${state})`
      : `no PGP public key cached for ${call.remoteIdentity.uri}`;
  note(call, `MANDATORY mode failed: reason=${reason} detail=${detail} — emitting zrtpMandatoryFailed`);
  if (call.emit('zrtpMandatoryFailed', { reason, detail })) return;
  note(call, 'no listener for zrtpMandatoryFailed — terminating call');
  call.terminate();
}
