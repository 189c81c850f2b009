/*
 * Condenses the statistics of a peer connection into a Reading, and two readings into rates.
 * readConnection takes the connection's state, totals over its streams and the raw counters of the
 * received sound. Those counters only grow meaningful as differences, so the caller keeps the
 * audio part of one Reading and hands it to sampleOf with the next.
 */
import { textOf } from '../foundation/outsideInput';
import { utils } from '../nuvrartc';

const { entriesOf, selectedPair } = utils;

/** How a call's connection stands, and what has gone over it. */
export interface MediaState {
  iceState: string;
  pairState: string;
  rttMs: number | '?';
  dtlsState: string;
  srtpCipher: string | null;
  packetsSent: number;
  bytesSent: number;
  packetsReceived: number;
  bytesReceived: number;
  /** Pictures need several times the packets of a voice: whether a direction flows, sound decides. */
  audioSent: number;
  audioReceived: number;
}

/** The sound's counters at one moment. */
export interface AudioCounters {
  packetsLost?: number;
  packetsReceived?: number;
  concealedSamples?: number;
  totalSamplesReceived?: number;
  jitterBufferDelay?: number;
  jitterBufferEmittedCount?: number;
  jitterBufferFlushes?: number;
  tsMs: number;
}

export interface Reading {
  state: MediaState;
  audio: AudioCounters | null;
  /** Percent, as the other side reports it. */
  lossOut: string;
  local: string;
  remote: string;
}

type Entry = ReturnType<typeof entriesOf>[number];
/**
 * Undefined keeps "not reported" apart from a true 0, which matters to the samples below; sums
 * treat both as 0.
 */
const numberOf = (entry: Entry | null | undefined, name: string): number | undefined =>
  typeof entry?.[name] === 'number' ? entry[name] : undefined;
const isAudio = ({ kind, mediaType }: Entry): boolean => kind === 'audio' || mediaType === 'audio';

/**
 * sampleOf unpacks its differences by position in this list, so a change of order here must be
 * made there too.
 */
const counters = [
  'packetsLost',
  'packetsReceived',
  'concealedSamples',
  'totalSamplesReceived',
  'jitterBufferDelay',
  'jitterBufferEmittedCount',
  'jitterBufferFlushes',
] as const;

export async function readConnection(pc: RTCPeerConnection): Promise<Reading> {
  const entries = entriesOf(await pc.getStats());
  const pair = selectedPair(entries);
  const transport = entries.findLast(({ type }) => type === 'transport');
  // Adds one counter over all entries of a type, so several streams count together; onlyAudio
  // leaves out those that aren't sound.
  const sum = (type: string, name: string, onlyAudio = false): number =>
    entries
      .filter((entry) => entry.type === type && (!onlyAudio || isAudio(entry)))
      .reduce((total, entry) => total + (numberOf(entry, name) ?? 0), 0);
  const roundTrip = numberOf(pair, 'currentRoundTripTime');
  const heard = entries.findLast((entry) => entry.type === 'inbound-rtp' && isAudio(entry));
  // The other side's report on the sound sent from here, the source of the outgoing loss.
  const told = entries.findLast((entry) => entry.type === 'remote-inbound-rtp' && isAudio(entry));
  const fraction = numberOf(told, 'fractionLost');
  // Looks up the candidate the chosen pair refers to and writes it as address and port. Without a
  // pair or a matching entry the end is "unknown"; a missing part is "?".
  const end = (side: 'local' | 'remote'): string => {
    const found = entries.find(({ id, type }) => type === `${side}-candidate` && id === pair?.[`${side}CandidateId`]);
    if (!found) return 'unknown';
    return `${textOf(found['address']) ?? textOf(found['ip']) ?? '?'}:${numberOf(found, 'port') ?? '?'}`;
  };
  // Round trips are reported in seconds, so 0.02 becomes 20 ms, and a lost fraction of 0.013
  // becomes "1.3" percent. Where the transport tells no DTLS state, the state of the whole
  // connection stands in for it.
  return {
    state: {
      iceState: pc.iceConnectionState || '?',
      pairState: textOf(pair?.['state']) ?? 'none',
      rttMs: roundTrip === undefined ? '?' : Math.round(roundTrip * 1000),
      dtlsState: textOf(transport?.['dtlsState']) ?? (pc.connectionState || '?'),
      srtpCipher: textOf(transport?.['srtpCipher']),
      packetsSent: sum('outbound-rtp', 'packetsSent'),
      bytesSent: sum('outbound-rtp', 'bytesSent'),
      packetsReceived: sum('inbound-rtp', 'packetsReceived'),
      bytesReceived: sum('inbound-rtp', 'bytesReceived'),
      audioSent: sum('outbound-rtp', 'packetsSent', true),
      audioReceived: sum('inbound-rtp', 'packetsReceived', true),
    },
    audio: heard ? countersOf(heard) : null,
    lossOut: fraction === undefined ? '?' : (fraction * 100).toFixed(1),
    local: end('local'),
    remote: end('remote'),
  };
}

function countersOf(entry: Entry): AudioCounters {
  // The entry's own timestamp is preferred, as it dates the counters rather than the moment they
  // are read.
  const read: AudioCounters = { tsMs: numberOf(entry, 'timestamp') ?? Date.now() };
  for (const name of counters) {
    const value = numberOf(entry, name);
    // Counters that aren't reported stay absent, so their differences come out as null and not as
    // a false 0.
    if (value !== undefined) read[name] = value;
  }
  return read;
}

/** How the sound was between two readings. "?" where it can't be told. */
export interface QosSample {
  rttMs: number | '?';
  lossOut: string;
  lossIn: string;
  ppsRecv: string;
  concealPct: string;
  jbDelayMs: number | '?';
  jbFlushesDelta: number | '?';
}

const since = (now: number | undefined, before: number | undefined): number | null =>
  now === undefined || before === undefined ? null : now - before;

export function sampleOf({ audio, lossOut, state }: Reading, before: AudioCounters | null): QosSample {
  const unknown = { lossIn: '?', ppsRecv: '?', concealPct: '?', jbDelayMs: '?', jbFlushesDelta: '?' } as const;
  const known = { rttMs: state.rttMs, lossOut };
  // The first reading has nothing to be compared with; round trip and outgoing loss need no
  // earlier one and are still given.
  if (!audio || !before) return { ...known, ...unknown };
  const [lost, received, concealed, samples, delay, emitted, flushes] = counters.map((name) =>
    since(audio[name], before[name]),
  ) as (number | null)[];
  // The lower bound keeps two readings with the same timestamp from dividing by zero.
  const seconds = Math.max(0.001, (audio.tsMs - before.tsMs) / 1000);
  // An interval in which nothing was counted gives 0 percent; a missing counter gives "?".
  const share = (part: number | null | undefined, whole: number | null | undefined, digits: number): string => {
    if (part == null || whole == null) return '?';
    return (whole > 0 ? (part / whole) * 100 : 0).toFixed(digits);
  };
  // Incoming loss is measured against all packets expected: 5 lost and 95 received give 5 / 100,
  // "5.0". The buffer's delay is summed in seconds over emitted samples, so 4.8 over 96 is 50 ms
  // each.
  return {
    ...known,
    lossIn: share(lost, lost == null || received == null ? null : lost + received, 1),
    ppsRecv: received == null ? '?' : (received / seconds).toFixed(0),
    concealPct: share(concealed, samples, 2),
    jbDelayMs: delay == null || emitted == null || emitted <= 0 ? '?' : Math.round((delay / emitted) * 1000),
    jbFlushesDelta: flushes ?? '?',
  };
}
