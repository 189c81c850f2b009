type Entry = Record<string, unknown> & { id: string; type: string };

/** One stream of sound or pictures, with what has changed since the last reading. */
export interface StreamStats {
  id: string;
  /** Milliseconds. */
  timestamp: number;
  bytesSent?: number;
  bytesReceived?: number;
  packetsSent?: number;
  packetsReceived?: number;
  packetsLost?: number;
  /** Kilobits a second. */
  bitrate: number;
  /** Packets a second. */
  packetRate: number;
  /** Percent. */
  packetLossRate: number;
  /** Seconds. */
  jitter?: number;
  /** Seconds; only what the other side reports has it. */
  roundTripTime?: number;
  mimeType?: string;
  codec?: string;
  clockRate?: number;
  channels?: number;
  sdpFmtpLine?: string;
  frameWidth?: number;
  frameHeight?: number;
  framesPerSecond?: number;
  audioLevel?: number;
}

export interface MediaStats {
  timestamp: number;
  inbound: StreamStats[];
  outbound: StreamStats[];
}

export interface ParsedStats {
  audio: MediaStats;
  video: MediaStats;
  remote: { audio: MediaStats; video: MediaStats };
  connection: {
    currentRoundTripTime?: number;
    totalRoundTripTime?: number;
    responsesReceived?: number;
    availableOutgoingBitrate?: number;
  };
}

type Report = ReadonlyMap<string, unknown> | RTCStatsReport;

export function entriesOf(report: Report): Entry[] {
  const entries: Entry[] = [];
  report.forEach((entry: unknown) => entries.push(entry as Entry));
  return entries;
}

export const map2obj = (report: Report): Record<string, Entry> =>
  Object.fromEntries(entriesOf(report).map((entry) => [entry.id, entry]));

const numberIn = (entry: Entry | undefined, name: string): number | undefined =>
  typeof entry?.[name] === 'number' ? entry[name] : undefined;

/** The way that media take. Browsers also list ways that nobody uses any more. */
export function selectedPair(entries: readonly Entry[]): Entry | null {
  const named = entries.findLast(
    ({ type, selectedCandidatePairId }) => type === 'transport' && selectedCandidatePairId,
  );
  const byName = named && entries.find(({ id }) => id === named['selectedCandidatePairId']);
  if (byName) return byName;
  const pairs = entries.filter(({ type }) => type === 'candidate-pair');
  return (
    pairs.findLast(({ state }) => state === 'succeeded') ??
    pairs.find(({ nominated, selected }) => selected === true || nominated === true) ??
    null
  );
}

const copied = [
  'bytesSent',
  'bytesReceived',
  'packetsSent',
  'packetsReceived',
  'packetsLost',
  'jitter',
  'roundTripTime',
  'frameWidth',
  'frameHeight',
  'framesPerSecond',
  'audioLevel',
] as const;

function streamOf(entry: Entry, before: StreamStats | undefined, entries: readonly Entry[]): StreamStats {
  const stream: StreamStats = {
    id: entry.id,
    timestamp: numberIn(entry, 'timestamp') ?? Date.now(),
    bitrate: 0,
    packetRate: 0,
    packetLossRate: 0,
  };
  for (const name of copied) {
    const value = numberIn(entry, name);
    if (value !== undefined) stream[name] = value;
  }
  const codec = entries.find(({ id, type }) => type === 'codec' && id === entry['codecId']);
  for (const name of ['mimeType', 'sdpFmtpLine'] as const)
    if (typeof codec?.[name] === 'string') stream[name] = codec[name];
  for (const name of ['clockRate', 'channels'] as const) {
    const value = numberIn(codec, name);
    if (value !== undefined) stream[name] = value;
  }
  if (stream.mimeType) stream.codec = stream.mimeType.split('/').at(-1)!;
  const fraction = numberIn(entry, 'fractionLost');
  if (fraction !== undefined) stream.packetLossRate = fraction * 100;
  return before ? withRates(stream, before, fraction === undefined) : stream;
}

/** From two readings. A stream that has started anew counts from nothing. */
function withRates(stream: StreamStats, before: StreamStats, withLosses: boolean): StreamStats {
  const seconds = (stream.timestamp - before.timestamp) / 1000;
  if (seconds <= 0)
    return { ...stream, bitrate: before.bitrate, packetRate: before.packetRate, packetLossRate: before.packetLossRate };
  const since = (now = 0, then = 0): number => Math.max(0, now - then);
  const bytes = since(stream.bytesReceived, before.bytesReceived) + since(stream.bytesSent, before.bytesSent);
  const received = since(stream.packetsReceived, before.packetsReceived);
  const lost = since(stream.packetsLost, before.packetsLost);
  return {
    ...stream,
    bitrate: (bytes * 8) / 1000 / seconds,
    packetRate: (received + since(stream.packetsSent, before.packetsSent)) / seconds,
    packetLossRate: withLosses ? (received + lost > 0 ? (lost / (received + lost)) * 100 : 0) : stream.packetLossRate,
  };
}

/** `previous`: the last reading of the same connection, which rates are counted from. */
export function parseStats(
  report: Report,
  previous: ParsedStats | null = null,
  { remote = false }: { remote?: boolean } = {},
): ParsedStats {
  const entries = entriesOf(report);
  const media = (kind: 'audio' | 'video', inbound: string, outbound: string, before?: MediaStats): MediaStats => {
    const streams = (type: string, known: StreamStats[] = []): StreamStats[] =>
      entries
        .filter((entry) => entry.type === type && (entry['kind'] ?? entry['mediaType']) === kind)
        .map((entry) =>
          streamOf(
            entry,
            known.find(({ id }) => id === entry.id),
            entries,
          ),
        );
    const both = { inbound: streams(inbound, before?.inbound), outbound: streams(outbound, before?.outbound) };
    return { ...both, timestamp: [...both.inbound, ...both.outbound][0]?.timestamp ?? Date.now() };
  };
  const told = (kind: 'audio' | 'video'): MediaStats =>
    remote
      ? media(kind, 'remote-inbound-rtp', 'remote-outbound-rtp', previous?.remote[kind])
      : { timestamp: Date.now(), inbound: [], outbound: [] };
  const pair = selectedPair(entries) ?? undefined;
  const connection: ParsedStats['connection'] = {};
  for (const name of [
    'currentRoundTripTime',
    'totalRoundTripTime',
    'responsesReceived',
    'availableOutgoingBitrate',
  ] as const) {
    const value = numberIn(pair, name);
    if (value !== undefined) connection[name] = value;
  }
  return {
    audio: media('audio', 'inbound-rtp', 'outbound-rtp', previous?.audio),
    video: media('video', 'inbound-rtp', 'outbound-rtp', previous?.video),
    remote: { audio: told('audio'), video: told('video') },
    connection,
  };
}
