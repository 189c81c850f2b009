import type { UseFrameKey } from '../../../src/platform/webrtc';
import { type Direction, directionOf, readSdp, receives, type Section, sends, writeSdp } from './sdp';
import { MemoryStream, MemoryTrack } from './MemoryTrack';

const PACKETS_A_SECOND = 50;
const FRAMES_A_SECOND = 20;

/** Both ends need the same one. */
type FrameKey = string;
const frameKey = (...given: Parameters<UseFrameKey>): FrameKey => {
  if (!/^[\da-f]{32}$/i.test(given[0]) || !/^[\da-f]{16}$/i.test(given[1])) throw new Error('No key for frames');
  return given.join(' ');
};

class MemorySender {
  streams: MemoryStream[] = [];
  frameKey: FrameKey | null = null;
  private parameters = { encodings: [{}], transactionId: '', codecs: [], headerExtensions: [], rtcp: {} };

  constructor(
    public track: MemoryTrack | null,
    private readonly keyChanges: () => void,
  ) {}

  readonly setMediaEncryption: UseFrameKey = async (...given) => {
    const key = frameKey(...given);
    this.keyChanges();
    this.frameKey = key;
  };

  setStreams(...streams: MemoryStream[]): void {
    this.streams = streams;
  }

  async replaceTrack(track: MemoryTrack | null): Promise<void> {
    this.track = track;
  }

  getParameters(): MemorySender['parameters'] {
    return structuredClone(this.parameters);
  }

  async setParameters(parameters: MemorySender['parameters']): Promise<void> {
    this.parameters = parameters;
  }
}

interface Counted {
  packetsSent: number;
  packetsReceived: number;
  framesDecoded: number;
  framesSent: number;
  framesDecrypted: number;
  totalAudioEnergy: number;
}

interface MemoryReceiver {
  track: MemoryTrack;
  getStats(): Promise<Map<string, object>>;
  setMediaDecryption: UseFrameKey;
}

class MemoryTransceiver {
  mid: string | null = null;
  currentDirection: Direction | null = null;
  stopped = false;
  readonly receiver: MemoryReceiver;
  frameKey: FrameKey | null = null;
  /** What the other side last said of this section. */
  remote: Section | null = null;
  readonly counted: Counted = {
    packetsSent: 0,
    packetsReceived: 0,
    framesDecoded: 0,
    framesSent: 0,
    framesDecrypted: 0,
    totalAudioEnergy: 0,
  };

  constructor(
    readonly kind: 'audio' | 'video',
    readonly sender: MemorySender,
    public direction: Direction,
    count: () => void,
  ) {
    const getStats = async (): Promise<Map<string, object>> => {
      count();
      return new Map([['inbound', { framesDecoded: Math.floor(this.counted.framesDecoded) }]]);
    };
    const setMediaDecryption: UseFrameKey = async (...given) => {
      const key = frameKey(...given);
      count();
      this.frameKey = key;
    };
    this.receiver = { track: new MemoryTrack(kind, `remote ${kind}`), getStats, setMediaDecryption };
  }

  setCodecPreferences(): void {}

  stop(): void {
    this.stopped = true;
    this.direction = 'inactive';
  }
}

/** By the name that each writes into its descriptions. Ends that are elsewhere, at a server, always send. */
const connections = new Map<string, MemoryPeerConnection>();

/**
 * Negotiates as browsers do, and connects once both descriptions are there. No media flow, but they are counted for as
 * long as both ends would send and hear them.
 */
export class MemoryPeerConnection extends EventTarget {
  signalingState: RTCSignalingState = 'stable';
  connectionState: RTCPeerConnectionState = 'new';
  iceConnectionState: RTCIceConnectionState = 'new';
  iceGatheringState: RTCIceGatheringState = 'new';
  localDescription: RTCSessionDescriptionInit | null = null;
  remoteDescription: RTCSessionDescriptionInit | null = null;
  private readonly ufrag = crypto.randomUUID().slice(0, 8);
  private readonly transceivers: MemoryTransceiver[] = [];
  private readonly streams = new Map<string, MemoryStream>();
  private readonly session = String(Math.floor(Math.random() * 2 ** 40));
  private version = 0;
  /** The last agreement, for whoever takes an offer back. */
  private agreed: Pick<MemoryPeerConnection, 'localDescription' | 'remoteDescription'> | null = null;
  private other = '';
  private isSilent = false;
  private countedAt = 0;

  constructor() {
    super();
    connections.set(this.ufrag, this);
  }

  /** The way between both ends is blocked, without either of them being told. */
  stopMedia(isStopped = true): void {
    this.count();
    connections.get(this.other)?.count();
    this.isSilent = isStopped;
  }

  addTrack(track: MemoryTrack, ...streams: MemoryStream[]): MemorySender {
    const free = this.transceivers.find(
      ({ kind, sender, direction, stopped }) => kind === track.kind && !sender.track && !sends(direction) && !stopped,
    );
    if (free) {
      free.sender.track = track;
      free.sender.streams = streams;
      free.direction = directionOf(true, receives(free.direction));
      return free.sender;
    }
    return this.addTransceiver(track, { direction: 'sendrecv', streams }).sender;
  }

  removeTrack(sender: MemorySender): void {
    const transceiver = this.transceivers.find((one) => one.sender === sender);
    if (!transceiver) return;
    sender.track = null;
    transceiver.direction = directionOf(false, receives(transceiver.direction));
  }

  addTransceiver(
    trackOrKind: MemoryTrack | 'audio' | 'video',
    { direction = 'sendrecv', streams = [] }: { direction?: Direction; streams?: MemoryStream[] } = {},
  ): MemoryTransceiver {
    const track = typeof trackOrKind === 'string' ? null : trackOrKind;
    const kind = typeof trackOrKind === 'string' ? trackOrKind : trackOrKind.kind;
    const sender = new MemorySender(track, () => connections.get(this.other)?.count());
    const transceiver = new MemoryTransceiver(kind, sender, direction, () => this.count());
    transceiver.sender.streams = streams;
    this.transceivers.push(transceiver);
    return transceiver;
  }

  getTransceivers(): MemoryTransceiver[] {
    return [...this.transceivers];
  }

  getSenders(): MemorySender[] {
    return this.transceivers.map(({ sender }) => sender);
  }

  getReceivers(): MemoryTransceiver['receiver'][] {
    return this.transceivers.map(({ receiver }) => receiver);
  }

  async createOffer(): Promise<RTCSessionDescriptionInit> {
    const taken = new Set(this.transceivers.map(({ mid }) => mid));
    let next = 0;
    const sections = this.transceivers.map((transceiver) => {
      while (taken.has(String(next))) next += 1;
      return this.sectionOf(transceiver, transceiver.mid ?? String(next++), transceiver.direction);
    });
    return { type: 'offer', sdp: this.write('actpass', sections) };
  }

  async createAnswer(): Promise<RTCSessionDescriptionInit> {
    if (this.signalingState !== 'have-remote-offer') throw invalidState('No offer to answer');
    const sections = readSdp(this.remoteDescription!.sdp!).sections.map((offered) => {
      const transceiver = this.transceivers.find(({ mid }) => mid === offered.mid);
      if (!transceiver || offered.isRejected) return { ...offered, direction: 'inactive' as const, isRejected: true };
      const isSending = sends(transceiver.direction) && receives(offered.direction);
      const isReceiving = receives(transceiver.direction) && sends(offered.direction);
      return this.sectionOf(transceiver, offered.mid, directionOf(isSending, isReceiving));
    });
    return { type: 'answer', sdp: this.write('active', sections) };
  }

  async setLocalDescription(given?: RTCSessionDescriptionInit): Promise<void> {
    const description =
      given ?? (this.signalingState === 'have-remote-offer' ? await this.createAnswer() : await this.createOffer());
    this.checkOpen();
    if (description.type === 'rollback') return this.rollBack('have-local-offer');
    if (description.type === 'offer') {
      this.expect('stable', 'have-local-offer');
      this.agreed ??= { localDescription: this.localDescription, remoteDescription: this.remoteDescription };
      const { sections } = readSdp(description.sdp!);
      for (const [place, { mid }] of sections.entries()) this.transceivers[place]!.mid = mid;
    } else this.expect('have-remote-offer');
    this.localDescription = description;
    this.gather();
    if (description.type === 'offer') this.signal('have-local-offer');
    else this.agree();
  }

  async setRemoteDescription(description: RTCSessionDescriptionInit): Promise<void> {
    this.checkOpen();
    if (description.type === 'rollback') return this.rollBack('have-remote-offer');
    if (description.type === 'offer') {
      if (this.signalingState === 'have-local-offer') this.rollBack('have-local-offer');
      this.expect('stable', 'have-remote-offer');
      this.agreed ??= { localDescription: this.localDescription, remoteDescription: this.remoteDescription };
    } else this.expect('have-local-offer');
    this.remoteDescription = description;
    const { ufrag, sections } = readSdp(description.sdp!);
    this.other = ufrag;
    for (const section of sections) this.meet(section);
    if (description.type === 'offer') this.signal('have-remote-offer');
    else this.agree();
  }

  async addIceCandidate(): Promise<void> {
    if (!this.remoteDescription) throw invalidState('No remote description');
  }

  async getStats(): Promise<Map<string, Record<string, unknown>>> {
    this.count();
    const report = new Map<string, Record<string, unknown>>(this.reportsOfWay().map((entry) => [entry.id, entry]));
    for (const { mid, kind, counted, receiver, currentDirection } of this.transceivers) {
      if (currentDirection && sends(currentDirection)) {
        const id = `outbound-${mid}`;
        const packetsSent = Math.floor(counted.packetsSent);
        const sent = { packetsSent, bytesSent: packetsSent * 100 };
        report.set(id, {
          id,
          type: 'outbound-rtp',
          kind,
          mid,
          timestamp: Date.now(),
          ...sent,
          ...(kind === 'video' && { framesSent: Math.floor(counted.framesSent) }),
        });
      }
      if (!currentDirection || !receives(currentDirection)) continue;
      const id = `inbound-${mid}`;
      const { framesDecoded, framesDecrypted, packetsReceived, totalAudioEnergy } = counted;
      const common = { id, type: 'inbound-rtp', kind, mid, trackIdentifier: receiver.track.id, timestamp: Date.now() };
      report.set(id, {
        ...common,
        packetsReceived: Math.floor(packetsReceived),
        bytesReceived: Math.floor(packetsReceived * 100),
        framesDecrypted: Math.floor(framesDecrypted),
        packetsLost: 0,
        jitter: 0,
        ...(kind === 'video' ? { framesDecoded: Math.floor(framesDecoded) } : { totalAudioEnergy }),
      });
    }
    return report;
  }

  /** One way, between two addresses that nobody has. */
  private reportsOfWay(): (Record<string, unknown> & { id: string })[] {
    if (this.connectionState !== 'connected') return [];
    const ends = { local: '192.0.2.10', remote: '192.0.2.20' };
    return [
      {
        id: 'way',
        type: 'transport',
        selectedCandidatePairId: 'pair',
        dtlsState: 'connected',
        srtpCipher: 'AEAD_AES_128_GCM',
      },
      {
        id: 'pair',
        type: 'candidate-pair',
        state: 'succeeded',
        nominated: true,
        currentRoundTripTime: 0.02,
        localCandidateId: 'local',
        remoteCandidateId: 'remote',
      },
      ...Object.entries(ends).map(([id, address]) => ({ id, type: `${id}-candidate`, address, port: 40_000 })),
    ];
  }

  close(): void {
    if (this.signalingState === 'closed') return;
    this.stopMedia();
    this.signalingState = 'closed';
    this.connectionState = 'closed';
    this.iceConnectionState = 'closed';
    connections.delete(this.ufrag);
    for (const { receiver } of this.transceivers) receiver.track.stop();
  }

  private sectionOf(transceiver: MemoryTransceiver, mid: string, direction: Direction): Section {
    const { kind, sender, stopped } = transceiver;
    return {
      mid,
      kind,
      direction,
      streamId: sender.streams[0]?.id ?? null,
      trackId: sender.track?.id ?? null,
      isRejected: stopped,
    };
  }

  private write(setup: 'actpass' | 'active', sections: Section[]): string {
    return writeSdp({ session: this.session, version: ++this.version, ufrag: this.ufrag, setup, sections });
  }

  /** Finds the section's transceiver, or makes one, and tells of a track that begins to come. */
  private meet(section: Section): void {
    const { mid, kind } = section;
    if (kind !== 'audio' && kind !== 'video') return;
    let transceiver = this.transceivers.find((one) => one.mid === mid);
    transceiver ??= this.transceivers.find((one) => one.mid === null && one.kind === kind && one.sender.track);
    transceiver ??= this.addTransceiver(kind, { direction: 'recvonly' });
    transceiver.mid = mid;
    const isNew = sends(section.direction) && !(transceiver.remote && sends(transceiver.remote.direction));
    transceiver.remote = section;
    if (!isNew) return;
    const { track } = transceiver.receiver;
    const stream = section.streamId
      ? (this.streams.get(section.streamId) ?? new MemoryStream([], section.streamId))
      : null;
    if (stream) this.streams.set(stream.id, stream);
    stream?.addTrack(track);
    this.tell('track', { track, transceiver, receiver: transceiver.receiver, streams: stream ? [stream] : [] });
  }

  private agree(): void {
    this.count();
    this.agreed = null;
    const answered = this.localDescription!.type === 'answer' ? this.localDescription! : this.remoteDescription!;
    const isOwnAnswer = answered === this.localDescription;
    for (const section of readSdp(answered.sdp!).sections) {
      const transceiver = this.transceivers.find(({ mid }) => mid === section.mid);
      if (!transceiver) continue;
      const { direction } = section;
      transceiver.currentDirection = isOwnAnswer ? direction : directionOf(receives(direction), sends(direction));
      if (section.isRejected) transceiver.currentDirection = 'inactive';
    }
    this.signal('stable');
    if (this.connectionState !== 'new') return;
    this.connectionState = 'connecting';
    queueMicrotask(() => {
      if (this.signalingState === 'closed') return;
      this.iceConnectionState = 'connected';
      this.connectionState = 'connected';
      this.tell('iceconnectionstatechange');
      this.tell('connectionstatechange');
    });
  }

  private gather(): void {
    if (this.iceGatheringState === 'complete') return;
    this.iceGatheringState = 'complete';
    queueMicrotask(() => {
      if (this.signalingState === 'closed') return;
      const candidate = 'candidate:1 1 udp 2122260223 127.0.0.1 9 typ host';
      const init = { candidate, sdpMid: '0', sdpMLineIndex: 0, usernameFragment: this.ufrag };
      this.tell('icecandidate', { candidate: init });
      this.tell('icegatheringstatechange');
      this.tell('icecandidate', { candidate: null });
    });
  }

  private rollBack(from: RTCSignalingState): void {
    this.expect(from);
    const before = this.agreed;
    this.agreed = null;
    const known = new Set(
      before?.localDescription ? readSdp(before.localDescription.sdp!).sections.map((one) => one.mid) : [],
    );
    for (const transceiver of this.transceivers) {
      if (transceiver.mid !== null && !known.has(transceiver.mid)) transceiver.mid = null;
    }
    this.localDescription = before?.localDescription ?? null;
    this.remoteDescription = before?.remoteDescription ?? null;
    this.signal('stable');
  }

  private expect(...states: RTCSignalingState[]): void {
    if (!states.includes(this.signalingState)) throw invalidState(`Called in wrong state: ${this.signalingState}`);
  }

  private checkOpen(): void {
    if (this.signalingState === 'closed') throw invalidState('The connection is closed');
  }

  private signal(state: RTCSignalingState): void {
    if (state === this.signalingState) return;
    this.signalingState = state;
    this.tell('signalingstatechange');
  }

  private tell(name: string, details: object = {}): void {
    const event = Object.assign(new Event(name), details);
    this.dispatchEvent(event);
    const handler = (this as unknown as Record<string, unknown>)[`on${name}`];
    if (typeof handler === 'function') handler.call(this, event);
  }

  private count(): void {
    const seconds = (Date.now() - this.countedAt) / 1000;
    this.countedAt = Date.now();
    const sender = connections.get(this.other);
    if (this.connectionState !== 'connected') return;
    for (const { kind, sender: own, counted, currentDirection } of this.transceivers) {
      const isSending = kind === 'video' ? showsPictures(own.track) : own.track?.readyState === 'live';
      if (!currentDirection || !sends(currentDirection) || !isSending) continue;
      counted.packetsSent += seconds * PACKETS_A_SECOND;
      if (kind === 'video') counted.framesSent += seconds * FRAMES_A_SECOND;
    }
    if (this.isSilent || sender?.isSilent) return;
    for (const { mid, kind, counted, currentDirection, frameKey, remote } of this.transceivers) {
      if (!currentDirection || !receives(currentDirection)) continue;
      const { frameKey: sealedWith = null, track } = sender?.transceivers.find((one) => one.mid === mid)?.sender ?? {};
      const isLive = remote !== null && (!sender || track?.readyState === 'live');
      const isEnabled = !sender || track?.enabled === true;
      // A muted microphone sends silence, a camera that is off sends nothing.
      if (!isLive || (kind === 'video' && sender && !showsPictures(track))) continue;
      counted.packetsReceived += seconds * PACKETS_A_SECOND;
      if (sealedWith !== null && sealedWith === frameKey) {
        counted.framesDecrypted += seconds * (kind === 'video' ? FRAMES_A_SECOND : PACKETS_A_SECOND);
      } else if (sealedWith !== null || counted.framesDecrypted > 0) continue;
      if (kind === 'video') counted.framesDecoded += seconds * FRAMES_A_SECOND;
      else if (isEnabled) counted.totalAudioEnergy += seconds / 10;
    }
  }
}

const showsPictures = (track: MemoryTrack | null | undefined): boolean =>
  track?.kind === 'video' && track.readyState === 'live' && track.enabled && track.givesFrames();

const invalidState = (message: string): DOMException => new DOMException(message, 'InvalidStateError');
