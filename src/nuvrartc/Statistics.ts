import { phone } from '../platform/phone';
import { Emitter } from './Emitter';
import { type ParsedStats, map2obj, parseStats } from './parseStats';

export interface StatisticsOptions {
  /** Milliseconds. */
  getStatsInterval?: number;
  rawStats?: boolean;
  statsObject?: boolean;
  filteredStats?: boolean;
  remote?: boolean;
}

export interface StatsRecord {
  event: 'stats';
  tag: 'stats';
  peerId: string;
  connectionId: string;
  data: ParsedStats;
  rawStats?: RTCStatsReport;
  statsObject?: Record<string, unknown>;
  filteredStats?: Record<string, unknown>;
  stream?: MediaStream;
}

interface Monitored {
  pc: RTCPeerConnection;
  stream: MediaStream | null;
  parsed: ParsedStats | null;
  remote: boolean;
  heard: (event: RTCTrackEvent) => void;
}

const kept = new Set([
  'inbound-rtp',
  'outbound-rtp',
  'remote-inbound-rtp',
  'remote-outbound-rtp',
  'peer-connection',
  'data-channel',
  'stream',
  'track',
  'sender',
  'receiver',
  'transport',
  'candidate-pair',
  'local-candidate',
  'remote-candidate',
]);

const isClosed = ({ connectionState, iceConnectionState }: RTCPeerConnection): boolean =>
  connectionState === 'closed' || iceConnectionState === 'closed';

/** Reads the figures of all connections of a call every second, for as long as there are any. */
export class Statistics extends Emitter<{ stats: [StatsRecord] }> {
  private readonly every: number;
  private readonly patience: number;
  private readonly peers = new Map<string, Map<string, Monitored>>();
  private timer: ReturnType<typeof phone.timers.every> | null = null;
  private readingSince = 0;

  constructor(private readonly options: StatisticsOptions = {}) {
    super();
    this.every = options.getStatsInterval || 1000;
    this.patience = Math.max(5000, 4 * this.every);
  }

  get numberOfMonitoredPeers(): number {
    return this.peers.size;
  }

  async addConnection(given: {
    pc: RTCPeerConnection;
    peerId: string;
    connectionId?: string;
    remote?: boolean;
  }): Promise<{ connectionId: string }> {
    const { connectionId = phone.crypto.uuid(), pc, peerId, remote = this.options.remote ?? false } = given;
    if (!pc) throw new Error("Missing argument 'pc' or is not of instance RTCPeerConnection");
    if (!peerId) throw new Error('Missing argument peerId');
    const known = this.peers.get(peerId) ?? new Map<string, Monitored>();
    if (known.has(connectionId)) throw new Error(`We are already monitoring connection with id ${connectionId}.`);
    for (const [id, one] of known) {
      if (one.pc === pc) throw new Error(`We are already monitoring peer with id ${peerId}.`);
      if (one.pc.connectionState === 'closed') this.removeConnection({ connectionId: id });
    }
    const heard = ({ streams }: RTCTrackEvent): void => {
      const monitored = this.peers.get(peerId)?.get(connectionId);
      if (monitored) monitored.stream = streams[0] ?? null;
    };
    pc.addEventListener('track', heard);
    known.set(connectionId, { pc, stream: null, parsed: null, remote, heard });
    this.peers.set(peerId, known);
    this.timer ??= phone.timers.every(this.every, () => void this.poll());
    return { connectionId };
  }

  removeConnection(given: { peerId?: string; pc?: RTCPeerConnection; connectionId?: string }): void {
    const { connectionId, pc, peerId } = given;
    if (!connectionId && !pc && !peerId)
      throw new Error('Missing arguments. You need to either send a peerId and pc, or a connectionId.');
    if (!connectionId && !(pc && peerId))
      throw new Error('By not sending a connectionId, you need to send a peerId and a pc (RTCPeerConnection instance)');
    for (const [peer, connections] of this.peers) {
      if (!connectionId && peer !== peerId) continue;
      for (const [id, one] of connections)
        if (connectionId ? id === connectionId : one.pc === pc) drop(connections, id);
      if (connections.size === 0) this.peers.delete(peer);
    }
  }

  removePeer(peerId: string): void {
    const connections = this.peers.get(peerId);
    for (const id of connections?.keys() ?? []) drop(connections!, id);
    this.peers.delete(peerId);
  }

  /** A slow engine isn't asked again at every tick. */
  private async poll(): Promise<void> {
    if (this.peers.size === 0) {
      if (this.timer !== null) phone.timers.cancel(this.timer);
      this.timer = null;
      return;
    }
    const now = Date.now();
    if (this.readingSince && now - this.readingSince < this.patience) return;
    this.readingSince = now;
    for (const [peerId, connections] of this.peers) {
      for (const [connectionId, monitored] of connections) {
        if (isClosed(monitored.pc)) {
          this.removeConnection({ connectionId });
          continue;
        }
        try {
          const report = await monitored.pc.getStats();
          if (connections.get(connectionId) === monitored) this.tell(peerId, connectionId, monitored, report);
        } catch (error) {
          console.log('The figures of', peerId, 'can not be read:', error);
        }
      }
    }
    this.readingSince = 0;
  }

  private tell(peerId: string, connectionId: string, monitored: Monitored, report: RTCStatsReport): void {
    const { filteredStats, rawStats, statsObject } = this.options;
    const data = parseStats(report, monitored.parsed, { remote: true });
    monitored.parsed = data;
    const table = statsObject || filteredStats ? map2obj(report) : {};
    this.emit('stats', {
      event: 'stats',
      tag: 'stats',
      peerId,
      connectionId,
      data,
      ...(rawStats && { rawStats: report }),
      ...(statsObject && { statsObject: table }),
      ...(filteredStats && {
        filteredStats: Object.fromEntries(Object.entries(table).filter(([, { type }]) => kept.has(type))),
      }),
      ...(monitored.stream && { stream: monitored.stream }),
    });
  }
}

function drop(connections: Map<string, Monitored>, id: string): void {
  const { heard, pc } = connections.get(id)!;
  pc.removeEventListener('track', heard);
  connections.delete(id);
}
