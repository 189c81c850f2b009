import type { Os } from '../../../src/platform/device';
import type { Network } from '../../../src/platform/network';
import type { Permissions } from '../../../src/platform/permissions';
import type { ConnectionOptions, WebRtc } from '../../../src/platform/webrtc';
import type { PhoneView } from '../../PhoneView';
import type { CaptureFacility } from '../../system/ScreenCapture';
import type { MediaGround } from './MediaGround';

const LOCAL = -1;
const SEALING_BUILD = 'build-2026-05-02-public-aesgcm';

export interface MediaNeeds {
  os: Os;
  permissions: Permissions;
  network: Network;
  over: AbortSignal;
  showInUse(inUse: PhoneView['inUse']): void;
  screenCapture: CaptureFacility;
}

/** Cameras, microphones and peer connections of one run of the app. What it leaves open closes with the run. */
export class MediaEngine implements WebRtc {
  readonly audioSession: WebRtc['audioSession'];
  readonly showBroadcastPicker: WebRtc['showBroadcastPicker'];
  /** Open cameras and microphones. */
  private readonly captured = new Set<MediaStreamTrack>();
  private readonly connections = new Map<number, RTCPeerConnection>();
  private readonly received = new Map<string, MediaStreamTrack>();
  private readonly playing = new Map<MediaStreamTrack, () => void>();
  private isOnline = true;
  private isAudible = true;

  constructor(
    private readonly ground: MediaGround,
    private readonly needs: MediaNeeds,
  ) {
    this.audioSession =
      needs.os === 'ios'
        ? { activated: () => this.makeAudible(true), deactivated: () => this.makeAudible(false) }
        : null;
    this.showBroadcastPicker = needs.screenCapture.showBroadcastPicker;
    needs.network.onState(({ connected }) => {
      if (connected === this.isOnline) return;
      this.isOnline = connected;
      for (const connection of this.connections.values()) ground.silence(connection, !connected);
    });
    needs.over.addEventListener('abort', () => this.closeAll());
  }

  async getUserMedia(constraints: MediaStreamConstraints): Promise<MediaStream> {
    for (const [wanted, permission] of [
      [constraints.audio, 'microphone'],
      [constraints.video, 'camera'],
    ] as const) {
      if (!wanted) continue;
      const answer = await this.needs.permissions.request(permission);
      if (answer !== 'granted' && answer !== 'limited')
        throw new DOMException(`The ${permission} may not be used`, 'NotAllowedError');
    }
    const stream = await this.ground.capture(constraints);
    for (const track of stream.getTracks()) this.keep(track);
    if (this.needs.over.aborted) this.closeAll();
    return stream;
  }

  async getDisplayMedia(): Promise<MediaStream> {
    const stream = await this.needs.screenCapture.getDisplayMedia();
    for (const track of stream.getTracks()) {
      Object.defineProperties(track, { remote: { value: false }, pcId: { value: LOCAL } });
      track.release = () => track.stop();
    }
    return stream;
  }

  enumerateDevices(): ReturnType<WebRtc['enumerateDevices']> {
    return this.ground.devices();
  }

  createStream(tracks: MediaStreamTrack[] = []): MediaStream {
    return this.ground.createStream(tracks);
  }

  getNuvraE2EEBuild(): string {
    return SEALING_BUILD;
  }

  createPeerConnection(configuration?: RTCConfiguration, options: ConnectionOptions = {}): RTCPeerConnection {
    const connection = this.ground.connect(configuration, options);
    const pcId = Math.max(0, ...this.connections.keys()) + 1;
    Object.defineProperty(connection, 'pcId', { value: pcId });
    this.connections.set(pcId, connection);
    // The first to hear of it, so that whoever listens finds the track complete.
    connection.addEventListener('track', ({ track }) => this.receive(track, pcId));
    if (!this.isOnline) this.ground.silence(connection, true);
    const read = connection.getStats.bind(connection);
    const close = connection.close.bind(connection);
    /** A closed connection has no figures left: what was begun before still comes whole. */
    let last: Promise<RTCStatsReport> | null = null;
    connection.getStats = (selector) => last ?? read(selector);
    connection.close = () => {
      last ??= read();
      last.catch(() => undefined);
      close();
      this.connections.delete(pcId);
      for (const [name, track] of this.received) {
        if (track.pcId !== pcId) continue;
        this.received.delete(name);
        this.stopPlaying(track);
      }
    };
    return connection;
  }

  /** For recorders and analysers, which go by numbers. */
  findTrack(pcId: number, trackId: string): MediaStreamTrack | null {
    if (pcId === LOCAL) return [...this.captured].find((track) => track.id === trackId) ?? null;
    return this.received.get(`${pcId} ${trackId}`) ?? null;
  }

  private keep(track: MediaStreamTrack): void {
    this.captured.add(track);
    Object.defineProperties(track, { remote: { value: false }, pcId: { value: LOCAL } });
    const stop = track.stop.bind(track);
    const letGo = (): void => {
      this.captured.delete(track);
      this.showInUse();
    };
    track.stop = () => {
      stop();
      letGo();
    };
    track.release = () => track.stop();
    track.addEventListener('ended', letGo);
    this.showInUse();
  }

  private receive(track: MediaStreamTrack, pcId: number): void {
    const name = `${pcId} ${track.id}`;
    if (this.received.has(name)) return;
    this.received.set(name, track);
    Object.defineProperties(track, { remote: { value: true }, pcId: { value: pcId } });
    if (track.kind !== 'audio') return;
    if (this.isAudible) this.playing.set(track, this.ground.play(this.createStream([track])));
    track.addEventListener('ended', () => this.stopPlaying(track));
  }

  private stopPlaying(track: MediaStreamTrack): void {
    this.playing.get(track)?.();
    this.playing.delete(track);
  }

  /** The phone's system decides whether calls are heard. */
  private makeAudible(isAudible: boolean): void {
    this.isAudible = isAudible;
    for (const track of this.received.values()) {
      if (track.kind !== 'audio' || this.playing.has(track) === isAudible) continue;
      if (isAudible) this.playing.set(track, this.ground.play(this.createStream([track])));
      else this.stopPlaying(track);
    }
  }

  private showInUse(): void {
    const kinds = [...this.captured].map(({ kind }) => kind);
    this.needs.showInUse({ camera: kinds.includes('video'), microphone: kinds.includes('audio') });
  }

  private closeAll(): void {
    for (const track of Array.from(this.captured)) track.stop();
    for (const connection of Array.from(this.connections.values())) connection.close();
  }
}
