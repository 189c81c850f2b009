/*
 * Installs the frame keys of a call on its transceivers, separately for sending and receiving, and
 * remembers which have theirs. The keys must be set before install() does anything; after that it
 * may be called again whenever tracks change, as those already keyed are skipped. H264 video is
 * not keyed like the rest: in the mode zrtp_mandatory it is stopped altogether, otherwise it goes
 * on without a key of its own.
 */
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import type { FrameKey } from './keySchedule';
import { describeSdp, firstCodec, unencryptedVideoPrefixForCodec } from './mediaCodecs';

type Kind = 'audio' | 'video';
type Way = 'sending' | 'receiving';

export interface DirectionKeys {
  sending: FrameKey;
  receiving: FrameKey;
}

/**
 * Senders and receivers get their keys under the same id.
 */
const KEY_ID = 1;
const words = {
  sending: { end: 'sender', done: 'ENCRYPTION' },
  receiving: { end: 'receiver', done: 'DECRYPTION' },
};

/** Puts the keys of a call on its sound and pictures, also on those that join later. */
export class SealedTracks {
  keys: DirectionKeys | null = null;
  /** By direction: what has its key already. */
  private readonly keyed: Record<Way, Map<RTCRtpTransceiver, Kind>> = { sending: new Map(), receiving: new Map() };
  private isDropTold = false;
  private isDescribed = false;

  constructor(
    private readonly call: Call,
    private readonly log: (...values: unknown[]) => void,
  ) {}

  isKeyed(way: Way): boolean {
    return this.keyed[way].size > 0;
  }

  /** Those that are sealed in both directions. */
  get encryptedKinds(): Kind[] {
    // Compared by kind, so the sending and the receiving one need not be the same transceiver.
    const [sent, received] = [new Set(this.keyed.sending.values()), new Set(this.keyed.receiving.values())];
    return (['audio', 'video'] as const).filter((kind) => sent.has(kind) && received.has(kind));
  }

  /** Answers false when there was something to seal, and nothing could be. One that fails leaves the others alone. */
  async install(way: Way): Promise<boolean> {
    const connection = this.call._pc;
    // No connection or no keys yet is no failure: the answer is true, though nothing was
    // installed.
    if (!connection || !this.keys) return true;
    this.describe(connection);
    const codec = this.videoCodec(connection, way);
    // While both sides still negotiate, another one may be chosen.
    if (codec === 'H264' && connection.signalingState === 'stable') this.dropUnsealedVideo(connection);
    let failures = 0;
    for (const transceiver of connection.getTransceivers()) {
      const kind = transceiver.receiver.track.kind as Kind;
      // A track that refused its key is not in keyed, so the next install() tries it again.
      if (this.keyed[way].has(transceiver) || transceiver.currentDirection === 'stopped') continue;
      if (kind === 'video' && codec === 'H264') {
        this.log('[video]', words[way].end, 'goes without a key of its own — H264 negotiated');
        continue;
      }
      // Audio is sealed from its first byte; of a video frame the codec decides how many bytes at
      // the front stay clear, for example 3 with VP8.
      const clearBytes = kind === 'audio' ? 0 : unencryptedVideoPrefixForCodec(codec);
      if (!(await this.useKey(transceiver, way, kind, clearBytes))) failures += 1;
    }
    // Audio keyed and video refused still gives true; it is false only when something failed and
    // nothing in this direction has a key.
    return failures === 0 || this.isKeyed(way);
  }

  private async useKey(transceiver: RTCRtpTransceiver, way: Way, kind: Kind, clearBytes: number): Promise<boolean> {
    const { key, salt } = this.keys![way];
    const { done, end } = words[way];
    const peer = this.call.remoteIdentity.uri;
    const { receiver, sender } = transceiver;
    try {
      if (way === 'sending') await sender.setMediaEncryption!(key, salt, KEY_ID, clearBytes);
      else await receiver.setMediaDecryption!(key, salt, KEY_ID, clearBytes);
      // Noted only after the await: earlier, a refused key would look installed.
      this.keyed[way].set(transceiver, kind);
      timestampedLog(`[call] [zrtp] call_id=${this.call._callId}`, end, `SRTP ${done} ACTIVE`, peer, kind);
      return true;
    } catch (error) {
      timestampedLog(`[call] [zrtp] call_id=${this.call._callId}`, end, 'SRTP install FAILED with peer', peer, error);
      return false;
    }
  }

  private videoCodec(connection: RTCPeerConnection, way: Way): string {
    // The codec is read from the description of whoever will receive: for sending the other
    // side's, for receiving our own. VP8 is assumed when none is found.
    const description = way === 'sending' ? connection.remoteDescription : connection.localDescription;
    return firstCodec(description, 'video') ?? 'VP8';
  }

  /** A picture that can't be sealed is none for somebody who insists. */
  private dropUnsealedVideo(connection: RTCPeerConnection): void {
    const { call } = this;
    if (call._encryptionMode !== 'zrtp_mandatory') return;
    call._zrtpStrictNoVideo = true;
    for (const { receiver, sender } of connection.getTransceivers()) {
      if (receiver.track.kind !== 'video') continue;
      // A camera or screen that the user opens later must not be seen either by whoever is on the way.
      const { key, salt } = this.keys!.sending;
      const failed = (error: unknown): void => this.log('strict-H264 sender seal failed:', error);
      // With 0 clear bytes the whole frame is sealed. This is not noted in keyed, so the video
      // does not count among encryptedKinds.
      sender.setMediaEncryption!(key, salt, KEY_ID, 0).catch(failed);
      const { track } = sender;
      if (track) {
        track.stop();
        call.gate.exchange(sender, null).catch((error: unknown) => this.log('strict-H264 sender drop threw:', error));
      }
      receiver.track.stop();
    }
    // The loop above runs again with later installs, so video that joins later is stopped too; the
    // log line and the event come once.
    if (this.isDropTold) return;
    this.isDropTold = true;
    this.log('STRICT mode + H264 video — dropping video media entirely');
    call.emit('zrtpStrictH264VideoDrop', {
      reason: 'strict-mode-no-h264',
      detail: 'zRTP strict mode does not allow unencrypted H264 video',
    });
  }

  private describe({ localDescription, remoteDescription }: RTCPeerConnection): void {
    if (this.isDescribed) return;
    this.isDescribed = true;
    for (const line of describeSdp(localDescription)) this.log('[video] local', line);
    for (const line of describeSdp(remoteDescription)) this.log('[video] remote', line);
  }
}
