/*
 * Reads the WebRTC statistics of a connection, as totals for callers that want numbers and as log
 * lines written at a steady pace. Both ways go through readEntries, which turns the report into an
 * array that can be filtered and searched. The logger keeps one Map of earlier counters as long as
 * it runs, and videoLines makes rates from their growth.
 */
import { timestampedLog } from '../../../foundation/log';
import { phone } from '../../../platform/phone';
import type { PictureCounters } from './PictureWatch';

type Figures = Record<string, number | string | undefined>;

/**
 * The medium may stand under kind or under mediaType; kind goes first.
 */
const isVideo = (entry: Figures, type: string): boolean =>
  entry['type'] === type && (entry['kind'] ?? entry['mediaType']) === 'video';

async function readEntries(connection: RTCPeerConnection): Promise<Figures[]> {
  const entries: Figures[] = [];
  (await connection.getStats()).forEach((entry: Figures) => entries.push(entry));
  return entries;
}

/** All that has come in. Null when it can't be read. */
export async function readPictureCounters(connection: RTCPeerConnection | null): Promise<PictureCounters | null> {
  if (!connection) return null;
  try {
    const incoming = (await readEntries(connection)).filter((entry) => isVideo(entry, 'inbound-rtp'));
    // Adds up all incoming video entries. A missing counter counts as 0, so a connection without
    // such entries gives zeros, not null.
    const sum = (name: string): number => incoming.reduce((total, entry) => total + Number(entry[name] ?? 0), 0);
    return { bytes: sum('bytesReceived'), frames: sum('framesDecoded') };
  } catch {
    return null;
  }
}

/** Frames that have left; null when nobody counts them. */
export async function readFramesSent(connection: RTCPeerConnection | null): Promise<number | null> {
  if (!connection) return null;
  try {
    // Here the last entry stands for all; nothing is added up.
    const outgoing = (await readEntries(connection)).findLast((entry) => isVideo(entry, 'outbound-rtp'));
    return typeof outgoing?.['framesSent'] === 'number' ? outgoing['framesSent'] : null;
  } catch {
    return null;
  }
}

const EVERY_MS = 2000;
const GIVE_UP_AFTER_MS = 6000;

/** One line for what comes, and one for what goes: whoever looks for a fault begins here. */
export function videoLines(entries: readonly Figures[], before: Map<string, number>): string[] {
  const incoming = entries.findLast((entry) => isVideo(entry, 'inbound-rtp'));
  const outgoing = entries.findLast((entry) => isVideo(entry, 'outbound-rtp'));
  // Growth per second since the last round. It also stores the new value, so a second call for the
  // same name in one round would give 0. Bytes that go from 250000 to 750000 in 2000 ms make
  // 250000 a second, logged as 2000 kbps. RX and TX can share the Map because they ask for
  // different names. A counter that starts again gives 0, not a negative rate.
  const rate = (entry: Figures, name: string): number => {
    const value = Number(entry[name] ?? 0);
    const grown = value - (before.get(name) ?? 0);
    before.set(name, value);
    return Math.max(0, Math.round((grown * 1000) / EVERY_MS));
  };
  const line = (sign: string, entry: Figures, frames: string, bytes: string, details: string[]): string => {
    const { frameHeight, frameWidth, framesPerSecond } = entry;
    // Asked for even when framesPerSecond is there: the stored count must move on each round, or a
    // later fallback would count the frames of many rounds as one.
    const framesNow = rate(entry, frames);
    return [
      `[video] ${sign}`,
      `codec=${codecOf(entry, entries)}`,
      `size=${frameWidth && frameHeight ? `${frameWidth}x${frameHeight}` : '?'}`,
      `fps=${framesPerSecond || framesNow}`,
      `kbps=${Math.round((rate(entry, bytes) * 8) / 1000)}`,
      ...details,
    ].join(' ');
  };
  const counts = (entry: Figures, ...names: string[]): string => names.map((name) => entry[name] ?? 0).join('/');
  return [
    incoming
      ? line('RX', incoming, 'framesDecoded', 'bytesReceived', [
          `frames(recv/dec/key/drop)=${counts(incoming, 'framesReceived', 'framesDecoded', 'keyFramesDecoded', 'framesDropped')}`,
          `lost=${counts(incoming, 'packetsLost')}`,
          `jitter=${counts(incoming, 'jitter')}`,
          `nack/pli/fir=${counts(incoming, 'nackCount', 'pliCount', 'firCount')}`,
          `dec=${incoming['decoderImplementation'] ?? '?'}`,
        ])
      : '[video] RX no inbound-rtp video stats yet (peer not sending, m=video may be inactive)',
    outgoing
      ? line('TX', outgoing, 'framesEncoded', 'bytesSent', [
          `frames(sent/enc/key)=${counts(outgoing, 'framesSent', 'framesEncoded', 'keyFramesEncoded')}`,
          `qualityLimitation=${outgoing['qualityLimitationReason'] ?? 'none'}`,
          `nack/pli/fir=${counts(outgoing, 'nackCount', 'pliCount', 'firCount')}`,
          `enc=${outgoing['encoderImplementation'] ?? '?'}`,
        ])
      : '[video] TX no outbound-rtp video stats yet (we are not sending, local m=video may be inactive)',
  ];
}

function codecOf({ codecId }: Figures, entries: readonly Figures[]): string {
  // An entry names its codec by id. The text reads like "video/VP8 pt=96 clk=90000"; details that
  // are undefined are left out.
  const codec = entries.find(({ id, type }) => type === 'codec' && id === codecId);
  if (!codec) return '?';
  const details = [
    ['pt', 'payloadType'],
    ['clk', 'clockRate'],
    ['fmtp', 'sdpFmtpLine'],
  ] as const;
  const known = details
    .filter(([, name]) => codec[name] !== undefined)
    .map(([sign, name]) => ` ${sign}=${codec[name]}`);
  return `${codec['mimeType']}${known.join('')}`;
}

/** Answers the way to stop. */
export function logVideoFigures(connection: RTCPeerConnection): () => void {
  const before = new Map<string, number>();
  // When the reading under way began; 0 when there is none.
  let readingSince = 0;
  const timer = phone.timers.every(EVERY_MS, () => {
    const now = Date.now();
    // One reading at a time, but a stuck one doesn't block for good: begun at 10000, it holds back
    // the rounds at 12000 and 14000, and at 16000 a new one starts.
    if (now - readingSince < GIVE_UP_AFTER_MS) return;
    readingSince = now;
    readEntries(connection)
      .then((entries) => videoLines(entries, before).forEach((line) => console.log(line)))
      .catch((error: Error) => timestampedLog('[video] stats poll failed:', error.message))
      .finally(() => {
        // A reading that was given up may still end later, and must not clear the mark of the one
        // that took its place.
        if (readingSince === now) readingSince = 0;
      });
  });
  return () => phone.timers.cancel(timer);
}
