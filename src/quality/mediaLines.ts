/*
 * Reads two things for a picture of a call's media: the session descriptions, line by line, and
 * the connection's statistics. snapshotMedia gathers the statistics once, sorts the entries by
 * type and passes both descriptions through parseMediaLines. Whatever is absent or of the wrong
 * type becomes 0, "?" or null, so a partly filled report still gives a whole snapshot.
 */
import { utils } from '../nuvrartc';
import type { AnyCall } from '../nuvrartc/types';

/** One section of a session description: where media of one kind go, and in which codecs. */
export interface MediaLine {
  kind: string;
  port: string;
  proto: string;
  payloads: string[];
  addr: string;
  rtcp: string | null;
  codecs: { pt: string; name: string }[];
  direction: string | null;
}

/**
 * After "c=" come network type, address type and address, so the third word is wanted; a shorter
 * line gives null.
 */
const addressIn = (line: string): string | null => line.slice(2).split(/\s+/)[2] ?? null;

export function parseMediaLines(sdp: unknown): MediaLine[] {
  const sections: MediaLine[] = [];
  // The address given before the first "m=" line. Each section starts with it, and a "c=" line
  // inside a section replaces it for that section alone.
  let common: string | null = null;
  for (const raw of typeof sdp === 'string' ? sdp.split(/\r?\n/) : []) {
    const line = raw.trim();
    // Undefined until the first "m=" line, which is how lines for the whole session are told from
    // those of a section.
    const section = sections.at(-1);
    if (line.startsWith('m=')) {
      const [kind, port, proto, ...payloads] = line.slice(2).split(/\s+/);
      sections.push({
        kind: kind || '?',
        port: port ?? '?',
        proto: proto ?? '?',
        payloads,
        addr: common ?? '?',
        rtcp: null,
        codecs: [],
        direction: null,
      });
    } else if (line.startsWith('c=')) {
      const address = addressIn(line);
      if (address && section) section.addr = address;
      else if (address) common = address;
    } else if (section) readAttribute(line, section);
  }
  return sections;
}

function readAttribute(line: string, section: MediaLine): void {
  // A line that doesn't match gives an empty list, so pt and name are undefined and the other
  // forms are tried. "a=rtpmap:111 opus/48000/2" gives pt "111" and name "opus/48000/2".
  const [, pt, name] = /^a=rtpmap:(\d+)\s+(\S+)/.exec(line) ?? [];
  if (pt && name) section.codecs.push({ pt, name });
  else if (line.startsWith('a=rtcp:')) section.rtcp = line.slice(7).split(/\s+/)[0] ?? null;
  else if (/^a=(?:sendrecv|sendonly|recvonly|inactive)$/.test(line)) section.direction = line.slice(2);
}

interface Stream {
  kind: string;
  packets: number;
  bytes: number;
  lost: number;
  jitter: number | null;
  codec: string;
}

export interface MediaSnapshot {
  capturedAt: number;
  iceConnectionState: string;
  transportBytesReceived: number;
  transportBytesSent: number;
  inbound: Stream[];
  outbound: Stream[];
  pairs: { id: string; state: string; nominated: boolean; received: number; sent: number; rtt: number | null }[];
  localMedia: MediaLine[];
  remoteMedia: MediaLine[];
}

const numberOf = (value: unknown): number => (typeof value === 'number' ? value : 0);
const textOf = (value: unknown): string => (typeof value === 'string' && value ? value : '?');

/** Null without a connection that answers. */
export async function snapshotMedia(call: AnyCall | null): Promise<MediaSnapshot | null> {
  const pc = call?._pc;
  // A failed or unavailable getStats ends in the null return below instead of throwing at the
  // caller.
  const report = await pc?.getStats?.().catch(() => null);
  if (!pc || !report) return null;
  const entries = utils.entriesOf(report);
  const of = (type: string): typeof entries => entries.filter((entry) => entry.type === type);
  // Streams name their codec by the id of another entry. Where that entry is absent the stream
  // shows the id itself, and "?" if it has none.
  const codecs = new Map(of('codec').map(({ id, mimeType }) => [id, textOf(mimeType)]));
  // Received and sent streams differ in the names of their counters, so the caller passes those
  // names in.
  const streams = (type: string, packets: string, bytes: string): Stream[] =>
    of(type).map((entry) => ({
      kind: textOf(entry['kind'] ?? entry['mediaType']),
      packets: numberOf(entry[packets]),
      bytes: numberOf(entry[bytes]),
      lost: numberOf(entry['packetsLost']),
      jitter: typeof entry['jitter'] === 'number' ? entry['jitter'] : null,
      codec: codecs.get(textOf(entry['codecId'])) ?? textOf(entry['codecId']),
    }));
  // There can be more than one transport entry; their bytes are added up, and none at all gives 0.
  const sum = (name: string): number => of('transport').reduce((total, entry) => total + numberOf(entry[name]), 0);
  return {
    capturedAt: Date.now(),
    iceConnectionState: pc.iceConnectionState || '?',
    transportBytesReceived: sum('bytesReceived'),
    transportBytesSent: sum('bytesSent'),
    inbound: streams('inbound-rtp', 'packetsReceived', 'bytesReceived'),
    outbound: streams('outbound-rtp', 'packetsSent', 'bytesSent'),
    pairs: of('candidate-pair').map((pair) => ({
      id: pair.id,
      state: textOf(pair['state']),
      nominated: pair['nominated'] === true,
      received: numberOf(pair['bytesReceived']),
      sent: numberOf(pair['bytesSent']),
      rtt: typeof pair['currentRoundTripTime'] === 'number' ? pair['currentRoundTripTime'] : null,
    })),
    localMedia: parseMediaLines(pc.localDescription?.sdp),
    remoteMedia: parseMediaLines(pc.remoteDescription?.sdp),
  };
}
