/*
 * Carries one call from the first message to sealed media. Incoming bodies pass one queue and a
 * row of checks, then lead to a step that derives keys, installs them or tells the other side to
 * go on. The state moves from idle over probing to key-agreed; from there the media watcher, not a
 * message, lights key-active and takes it back. An unusable key or a wrong signature ends in
 * failed, where no further message is taken. Secrets for the next call leave as events; destroy()
 * ends the watching and the waiting.
 */
import type { Contact } from '../contacts/contact';
import { Belongings } from '../foundation/belongings';
import { fromHex, toHex } from '../foundation/hexadecimal';
import { timestampedLog } from '../foundation/log';
import { Turns } from '../foundation/turns';
import type { Account, Call, Continuity, MediaDiagnosis, ZrtpState } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { keptSecret, type ZrtpContactRecord } from './contactRecord';
import { applyEncoderLimits, type EncoderLimits } from './encoderLimits';
import {
  CIPHER_SUITE,
  type KeyMessageType,
  NEWEST_VERSION,
  parseKeyMessage,
  type ReceivedKeyMessage,
  type RetainedSecretId,
  signPayload,
  verifyPayload,
  ZRTP_CONTENT_TYPE,
  type ZrtpNegotiationMessage,
} from './keyMessages';
import { compareSecrets, deriveCallKeys, deriveNextSecret, rsIdHexOf, type Sas, secretFrom } from './keySchedule';
import { MediaActivity, type WatchedAgreement } from './MediaActivity';
import { SealedTracks } from './SealedTracks';
import { SessionLog } from './SessionLog';

const LOOK_FOR_MEDIA_MS = 200;
/**
 * Ten looks at most: 2000 / 200.
 */
const WAIT_FOR_MEDIA_MS = 2000;

export interface SessionFacts {
  call: Call;
  account: Account;
  contact: Contact;
  role: 'caller' | 'callee';
  privateKey: string | null;
  /** With which the other side signs, as far as it is known. */
  peerKey: Promise<string | null>;
  localDeviceId: string | null;
  /**
   * Asked anew each time, so limits that change during the call take effect with
   * applyVideoLimits(true).
   */
  videoLimits(): EncoderLimits;
  /** It has watched over a call that ended without telling. */
  gaveUp(): void;
}

/**
 * How the two phones of a call agree on keys. Each can open what comes before the other begins to seal:
 *
 *   caller                      callee
 *   probe          →            derives the keys, opens
 *   derives, opens ←            accept
 *   recv_ready     →            seals
 *   seals          ←            sender_ready
 */
export class ZrtpSession {
  state: ZrtpState = 'idle';
  negotiatedVersion = NEWEST_VERSION;
  /** For both people to compare, once there are keys. */
  sas: Sas | null = null;
  /**
   * How the kept secrets of both sides compare; deriveKeys() settles it.
   */
  continuityState: Continuity = 'first-time';
  readonly localDeviceId: string | null;
  /**
   * Null until a probe or accept names it, and for a phone without a name.
   */
  peerDeviceId: string | null = null;
  /** Kept of an earlier call with this device of the other side. */
  localRs1: Uint8Array | null;
  localRsIdHex: string | null;
  /** The public key that fits the signature of the other side. Null: nobody has proven who they are. */
  provenKey: string | null = null;

  private readonly owned = new Belongings();
  private readonly turns = new Turns();
  private readonly log: SessionLog['write'];
  private readonly record: ZrtpContactRecord | null;
  private readonly tracks: SealedTracks;
  private readonly activity: MediaActivity;
  /**
   * Drawn anew for each session; the public key and the shared secret both come from it.
   */
  private readonly secretKey = phone.crypto.randomBytes(32);
  private sharedSecret: Uint8Array | null = null;
  /**
   * Whether localRs1 went into the keys of this call. If so, the next secret is handed over
   * without the people comparing signs again.
   */
  private mixedRs1 = false;
  /**
   * Set with the first handover, so that media which pause and come back do not cause another.
   */
  private rotated = false;
  private limitsApplied = false;

  constructor(private readonly facts: SessionFacts) {
    const { call, contact, localDeviceId, role } = facts;
    this.log = new SessionLog(call._callId, `${call.id} ${role}`).write;
    this.localDeviceId = localDeviceId;
    // A copy of its own: what changes in the contact during the call does not alter which secrets
    // are compared.
    this.record = structuredClone(contact.localProperties?.zrtp ?? null);
    // The secret kept without a device name, until deriveKeys() learns which device it is.
    this.localRs1 = secretFrom(keptSecret(this.record, null));
    this.localRsIdHex = rsIdHexOf(this.localRs1);
    this.tracks = new SealedTracks(call, this.log);
    this.activity = new MediaActivity(call, this.watched(), this.log);
    this.log('created — device=', localDeviceId, 'peer=', call.remoteIdentity.uri);
  }

  get encryptedKinds(): ('audio' | 'video')[] {
    return this.tracks.encryptedKinds;
  }

  get mediaStuck(): boolean {
    return this.activity.mediaStuck;
  }

  get mediaStuckSnapshot(): MediaDiagnosis | null {
    return this.activity.mediaStuckSnapshot;
  }

  async startProbe(): Promise<void> {
    if (this.state !== 'idle') return this.log('startProbe ignored — state is', this.state);
    this.setState('probing');
    const candidates = this.secretIds();
    await this.sendSigned({
      v: NEWEST_VERSION,
      type: 'probe',
      call_id: this.facts.call._callId,
      ephem_pub_hex: this.publicKey(),
      suites: [CIPHER_SUITE],
      ...this.ownIds(),
      ...(candidates.length > 0 && { rs_id_hex_candidates: candidates }),
    });
  }

  /** One after the other: a message may have to wait for the call, or for its media. */
  handleIncoming(body: string): Promise<void> {
    // The same key for all messages makes a single queue. An error is logged within its own turn,
    // so the next message still gets its own.
    return this.turns.take('', async () => {
      try {
        await this.handle(body);
      } catch (error) {
        this.log('the agreement goes no further:', error);
      }
    });
  }

  /** Both people have read the same signs. Answers the secret that the next call begins with. */
  confirmSasAndSeedRs1(): string | null {
    // Before there is a shared secret nothing can be handed over, and the continuity stays as it
    // was.
    if (!this.sharedSecret) return null;
    const digits = this.handOverNextSecret(this.sharedSecret);
    this.continuityState = 'verified';
    return digits;
  }

  /** The other side's device counts as unknown from the next call on. */
  clearRs1(): void {
    this.localRs1 = null;
    this.localRsIdHex = null;
    this.facts.call.emit('zrtpRs1Clear', { uri: this.facts.call.remoteIdentity.uri, device_id: this.peerDeviceId });
  }

  /** The user wants to begin anew. */
  forgetVerification(): void {
    this.clearRs1();
    this.continuityState = 'first-time';
  }

  /** Again, when the pictures that leave have changed, or the user's wishes. */
  async applyVideoLimits(again = false): Promise<void> {
    // Each sealTracks() comes through here; limitsApplied keeps it to one time unless again is
    // set.
    if (this.limitsApplied && !again) return;
    const limits = this.facts.videoLimits();
    // With nothing to limit, limitsApplied stays false, so a later call looks at the limits anew.
    if (Object.values(limits).every((limit) => limit === null)) return;
    this.limitsApplied = true;
    await applyEncoderLimits(this.facts.call._pc, limits, this.log);
  }

  /** What is sealed stays so until the call ends. */
  destroy(): void {
    this.log('destroy');
    this.activity.stop();
    this.owned.release();
  }

  private async handle(body: string): Promise<void> {
    const message = parseKeyMessage(body);
    if (!message) return this.log('no message of a known version');
    this.negotiatedVersion = message.version;
    const { callId, type } = message;
    if (callId !== this.facts.call._callId) return this.log('call_id missing or mismatched');
    // This comes before the checks that can fail: a repeated or late message is ignored and does
    // not end an agreement that runs.
    if (!this.awaits(message)) return this.log(type, 'ignored — state is', this.state);
    if (!message.offersSuite) return this.fail('suite negotiation failed');
    if (!(await this.isGenuine(message))) return this.fail('the signature does not fit');
    if (type === 'probe') await this.answerProbe(message);
    else if (type === 'accept') await this.meetAccept(message);
    else if (type === 'recv_ready') await this.beginToSend();
    else await this.agreed();
  }

  /**
   * Tells whether a message fits now. The caller is still probing after the accept, so
   * sharedSecret is what turns a second accept away; the callee leaves idle with its first probe.
   * A repeated recv_ready is refused once a sender has its key. sender_ready is also taken in
   * key-agreed, where sealTracks() finds the senders keyed and start() does nothing.
   */
  private awaits({ publicKey, type }: ReceivedKeyMessage): boolean {
    const { state, tracks } = this;
    const { role } = this.facts;
    switch (type as KeyMessageType) {
      case 'probe':
        return role === 'callee' && state === 'idle' && publicKey !== null;
      case 'accept':
        return role === 'caller' && state === 'probing' && !this.sharedSecret && publicKey !== null;
      case 'recv_ready':
        return tracks.keys !== null && !tracks.isKeyed('sending') && state !== 'key-active' && state !== 'failed';
      case 'sender_ready':
        return tracks.keys !== null && state !== 'key-active' && state !== 'failed';
      default:
        return false;
    }
  }

  /** Older versions don't sign, and not everybody's key is known: then only the people can tell. */
  private async isGenuine({ publicKey, signature, signedText, version }: ReceivedKeyMessage): Promise<boolean> {
    // The answer is true also without a known key or a signature; provenKey, not this answer,
    // tells whether somebody has signed. The peer key is awaited only from version 3 on.
    const peerKey = version < 3 ? null : await this.facts.peerKey;
    if (!peerKey || !signature) {
      if (publicKey !== null) this.log('unsigned, or by somebody whose key is unknown');
      return true;
    }
    if (!(await verifyPayload(peerKey, signedText, signature))) return false;
    // recv_ready and sender_ready carry no public key, so their signature does not set provenKey.
    if (publicKey !== null) this.provenKey = peerKey;
    this.log('v3 signature verified');
    return true;
  }

  private async answerProbe(message: ReceivedKeyMessage): Promise<void> {
    this.setState('probing');
    // Opens before it answers: the accept sets the caller going, and whatever the caller seals
    // later must find a receiver that has its key.
    if (!this.deriveKeys(message) || !(await this.openTracks())) return;
    await this.sendSigned({
      v: this.negotiatedVersion,
      type: 'accept',
      call_id: this.facts.call._callId,
      ephem_pub_hex: this.publicKey(),
      ...this.ownIds(),
    });
  }

  private async meetAccept(message: ReceivedKeyMessage): Promise<void> {
    // recv_ready promises that this side can open, so it is told only after openTracks() has
    // succeeded.
    if (this.deriveKeys(message) && (await this.openTracks())) await this.tell('recv_ready');
  }

  private async beginToSend(): Promise<void> {
    if (!(await this.openTracks()) || !(await this.sealTracks())) return;
    await this.tell('sender_ready');
    this.becomeAgreed();
  }

  private async agreed(): Promise<void> {
    if (await this.sealTracks()) this.becomeAgreed();
  }

  private becomeAgreed(): void {
    if (this.state === 'failed') return;
    this.setState('key-agreed');
    this.activity.start();
  }

  /** False for a key that leads to no secret. */
  private deriveKeys(message: ReceivedKeyMessage): boolean {
    this.peerDeviceId = message.deviceId;
    if (message.deviceId) {
      // From here on the secret kept for this very device counts; the nameless one is for a phone
      // that gives no name.
      this.localRs1 = secretFrom(keptSecret(this.record, message.deviceId));
      this.localRsIdHex = rsIdHexOf(this.localRs1);
    }
    try {
      // Messages without a key were turned away by awaits(); one that carries an unusable key gets
      // here and fails the agreement.
      if (!message.publicKey) throw new Error('not 32 bytes');
      this.sharedSecret = phone.crypto.x25519SharedSecret(this.secretKey, fromHex(message.publicKey));
    } catch (error) {
      this.fail(`the other side's key is none: ${(error as Error).message}`);
      return false;
    }
    // Below version 2 no secret is named, so nothing of the other side is compared.
    const peerRsIdHex = this.negotiatedVersion < 2 ? null : this.secretIdIn(message);
    this.continuityState = compareSecrets(this.negotiatedVersion, this.localRsIdHex, peerRsIdHex);
    // Mixed in only when both ids match: if one side alone mixed its secret, the keys would differ
    // and neither could open the other's media. After a mismatch the call is still sealed, with
    // keys from the shared secret alone.
    this.mixedRs1 = this.continuityState === 'verified';
    this.log(`continuity=${this.continuityState} mixed_rs1=${this.mixedRs1}`);
    const keys = deriveCallKeys(this.sharedSecret, this.mixedRs1 ? this.localRs1 : null);
    // Named by direction, not by side: what the caller sends with, the callee receives with.
    const { calleeToCaller, callerToCallee } = keys;
    this.tracks.keys =
      this.facts.role === 'caller'
        ? { sending: callerToCallee, receiving: calleeToCaller }
        : { sending: calleeToCaller, receiving: callerToCallee };
    this.sas = keys.sas;
    const { call, role } = this.facts;
    const signs = `sas=${keys.sas.chars} ${keys.sas.emojis}`;
    this.note('handshake completed with', call.remoteIdentity.uri, `role=${role}`, signs, `peer=${this.knownBy()}`);
    return true;
  }

  /** For the log: what the key says that the contact had when both people compared signs. */
  private knownBy(): string {
    const compared = this.record?.publicKey;
    if (!compared) return 'unverified';
    return compared === this.facts.contact.publicKey ? 'verified' : 'mismatch';
  }

  /**
   * Of the secret that the other side will use for this device. Phones that name theirs keep one secret for each other
   * phone: what they hold for nameless ones is not meant then.
   */
  private secretIdIn({ candidates, deviceId, secretId, type }: ReceivedKeyMessage): string | null {
    const { localDeviceId } = this;
    // Of candidates for a phone and a tablet, the tablet takes the id listed under its own device
    // id.
    const meant = candidates.find(({ device_id }) => device_id === localDeviceId);
    if (meant) return meant.rs_id_hex;
    // A probe from a named phone lists what it keeps for each named device, so a missing entry
    // means nothing is kept for this one. An accept is written when the caller's device is known,
    // so its single id is already the one that is meant.
    return type === 'probe' && localDeviceId && deviceId ? null : secretId;
  }

  /** What comes can be opened from here on. False: the agreement ends. */
  private async openTracks(): Promise<boolean> {
    if (this.tracks.isKeyed('receiving')) return true;
    // Rejects when the call ends first; the error passes up to handleIncoming(), which logs it,
    // and the state stays as it is.
    await this.whenEstablished('receivers could be installed');
    await this.waitForMedia();
    return this.useKeys('receiving');
  }

  private async sealTracks(): Promise<boolean> {
    await this.applyVideoLimits();
    if (this.tracks.isKeyed('sending')) return true;
    return this.useKeys('sending');
  }

  private async useKeys(way: 'sending' | 'receiving'): Promise<boolean> {
    if (!(await this.tracks.install(way))) {
      this.fail(`no track takes its key for ${way}`);
      return false;
    }
    if (this.tracks.isKeyed(way)) this.followNewTracks(way);
    return this.state !== 'failed';
  }

  /** What joins the call later is sealed too. Whatever comes can be opened as soon as it has been offered. */
  private followNewTracks(way: 'sending' | 'receiving'): void {
    const connection = this.facts.call._pc;
    const look = (): void => {
      const state = connection?.signalingState;
      // Sending waits for stable, as the codec that decides about the clear bytes may still change
      // during negotiation. install() skips what already has its key, so it may run at each
      // change.
      if (state === 'stable' || (way === 'receiving' && state !== 'closed')) void this.tracks.install(way);
    };
    connection?.addEventListener('signalingstatechange', look);
    this.owned.add(() => connection?.removeEventListener('signalingstatechange', look));
  }

  /** The other side's tracks may be a moment behind its answer. */
  private async waitForMedia(): Promise<void> {
    const isThere = (): boolean =>
      this.facts.call.getReceivers().some(({ track }) => track && track.readyState !== 'ended');
    // Running out of time is no error: after ten looks the keys go on whatever transceivers there
    // are.
    for (let waited = 0; !isThere() && waited < WAIT_FOR_MEDIA_MS && this.owned.lasts; waited += LOOK_FOR_MEDIA_MS)
      await new Promise<void>((looked) => this.owned.after(LOOK_FOR_MEDIA_MS, looked));
  }

  private whenEstablished(what: string): Promise<void> {
    const { call } = this.facts;
    return new Promise((established, failed) => {
      const look = (): void => {
        const isOver = call.state === 'terminated' || !this.owned.lasts;
        if (!isOver && call.state !== 'established') return;
        call.off('stateChanged', look);
        if (isOver) failed(new Error(`call terminated before ${what}`));
        else established();
      };
      call.on('stateChanged', look);
      // Once the session is destroyed owned.lasts is false, so look() rejects instead of waiting
      // on for the call.
      this.owned.add(look);
      // The call may be established already, and then no further event would settle the promise.
      look();
    });
  }

  private tell(type: KeyMessageType): Promise<void> {
    return this.send({ v: this.negotiatedVersion, type, call_id: this.facts.call._callId });
  }

  private async sendSigned(message: ZrtpNegotiationMessage): Promise<void> {
    const { privateKey } = this.facts;
    // The signature is made over the message without sig, which is added only afterwards.
    const sig = privateKey && this.negotiatedVersion >= 3 ? await signPayload(privateKey, message) : null;
    await this.send({ ...message, ...(sig && { sig }) });
  }

  private async send(message: ZrtpNegotiationMessage): Promise<void> {
    await this.whenEstablished(`${message.type} could be sent`);
    const { account, call } = this.facts;
    const body = JSON.stringify(message);
    const peer = call.remoteIdentity.uri;
    const about = `label=${message.type} peer=${peer} call_id=${call._callId} size=${body.length}B`;
    const noteOutcome =
      (road: string) =>
      (error?: Error | null): void =>
        timestampedLog(`[message] [call] [zrtp] ${road}.sendMessage ${error ? 'FAILED' : 'OK'}`, error ?? '', about);
    try {
      call.sendMessage(body, ZRTP_CONTENT_TYPE, {}, noteOutcome('call'));
    } catch (error) {
      // Only a throw leads to the account; a failure that the callback reports is just logged.
      timestampedLog('[message] [call] [zrtp] call.sendMessage THREW — falling back to account', error, about);
      account.sendMessage(peer, body, ZRTP_CONTENT_TYPE, {}, noteOutcome('account'));
    }
  }

  private watched(): WatchedAgreement {
    // Functions rather than values, as the watcher needs the current state at each look.
    return {
      state: () => this.state,
      isSending: () => this.tracks.isKeyed('sending'),
      describe: () => ({
        role: this.facts.role,
        negotiatedVersion: this.negotiatedVersion,
        sendersInstalled: this.tracks.isKeyed('sending'),
        encryptedKinds: this.encryptedKinds,
        continuity: this.continuityState,
      }),
      proven: () => {
        this.setState('key-active');
        // Phones whose kept secrets matched get the next one as soon as a frame has opened. After
        // any other continuity it takes confirmSasAndSeedRs1(), when the people have compared the
        // signs.
        if (this.mixedRs1 && !this.rotated && this.sharedSecret) this.handOverNextSecret(this.sharedSecret);
      },
      paused: () => this.setState('key-agreed'),
      gaveUp: () => this.facts.gaveUp(),
    };
  }

  private handOverNextSecret(sharedSecret: Uint8Array): string {
    // Both sides derive it from the same shared secret, so it need not be sent to the other.
    const secret = deriveNextSecret(sharedSecret);
    const rs1_hex = toHex(secret);
    this.rotated = true;
    const { uri } = this.facts.call.remoteIdentity;
    this.facts.call.emit('zrtpRs1Update', {
      uri,
      device_id: this.peerDeviceId,
      rs1_hex,
      continuity: this.continuityState,
    });
    // The keys of the running call have been derived already and stay the same.
    this.localRs1 = secret;
    this.localRsIdHex = rsIdHexOf(secret);
    return rs1_hex;
  }

  private publicKey(): string {
    return toHex(phone.crypto.x25519PublicKey(this.secretKey));
  }

  private ownIds(): Pick<ZrtpNegotiationMessage, 'rs_id_hex' | 'device_id'> {
    const { localDeviceId, localRsIdHex, negotiatedVersion } = this;
    // Spreading a falsy value adds no field, so an id that is missing is left out rather than sent
    // as null.
    return {
      ...(localRsIdHex && negotiatedVersion >= 2 && { rs_id_hex: localRsIdHex }),
      ...(localDeviceId && { device_id: localDeviceId }),
    };
  }

  /** Which of the other side's phones will answer is not known yet. */
  private secretIds(): RetainedSecretId[] {
    return Object.keys(this.record?.devices ?? {}).flatMap((device_id) => {
      // A device whose secret gives no id drops out of the list.
      const rs_id_hex = rsIdHexOf(secretFrom(keptSecret(this.record, device_id)));
      return rs_id_hex ? [{ device_id, rs_id_hex }] : [];
    });
  }

  private fail(why: string): void {
    // awaits() takes no message in the state failed. Keys that are already installed stay on their
    // tracks.
    this.note('failed:', why);
    this.setState('failed');
  }

  private setState(state: ZrtpState): void {
    // Set before the event, so that a listener who asks the session sees the new state.
    this.state = state;
    this.facts.call.emit('zrtpStateChanged', state);
  }

  private note(...values: unknown[]): void {
    timestampedLog(`[call] [zrtp] call_id=${this.facts.call._callId}`, ...values);
  }
}
