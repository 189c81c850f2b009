/*
 * Keeps one record for each call, in memory and as a JSON file. Verdicts and snapshots are merged
 * over what is known, then stored and written by keep. getQosResult looks in memory alone and
 * loadQosResultFromDisk in the file alone, so a caller picks the source.
 */
import { Turns } from '../foundation/turns';
import { phone } from '../platform/phone';
import type { MediaVerdict } from './mediaFault';
import type { MediaState, QosSample } from './mediaState';

/** What this phone has measured of one call. */
export interface QosClientResult extends Partial<Omit<QosSample, 'jbFlushesDelta'>> {
  callId: string;
  packetsSent?: number;
  packetsReceived?: number;
  bytesSent?: number;
  bytesReceived?: number;
  iceState?: string;
  dtlsState?: string;
  domain?: string;
  reason?: string;
  capturedAt?: number;
  jbFlushes?: number | '?';
  metricsAt?: number;
  error?: string;
}

/**
 * An empty id and "?" stand for no call; the storing methods and the disk read test this first, so
 * no file is named after them.
 */
const isKnown = (callId: string): boolean => callId !== '' && callId !== '?';
/**
 * "a/b@c" becomes "a_b_c", so a slash in an id opens no subfolder.
 */
export const safeCallId = (callId: string): string => callId.replace(/[^A-Za-z0-9._-]/g, '_');
const folder = (): string => `${phone.files.documents}/qos-client`;
const pathOf = (callId: string): string => `${folder()}/${safeCallId(callId)}.json`;

/** Kept for some days, so that a report still has this phone's side after the app was closed. */
class ClientResults {
  private readonly known = new Map<string, QosClientResult>();
  private readonly writing = new Turns();

  /** What saw media never gives way to what saw none. */
  storeClientResult(callId: string, state: MediaState, { domain, reason }: MediaVerdict): void {
    if (!isKnown(callId)) return;
    const before = this.known.get(callId);
    const { bytesReceived, bytesSent, dtlsState, iceState, packetsReceived, packetsSent, pairState, rttMs } = state;
    // A state without packets is dropped whole, its verdict included, once either packet count was
    // above zero.
    if (packetsSent + packetsReceived === 0 && (before?.packetsSent || before?.packetsReceived)) return;
    // The old record is spread first, so fields from snapshots survive a verdict. An unknown
    // delay, "?", gives way to the one measured before.
    this.keep({
      ...before,
      callId,
      packetsSent,
      packetsReceived,
      bytesSent,
      bytesReceived,
      iceState: `${pairState}/${iceState}`,
      dtlsState,
      rttMs: rttMs === '?' ? (before?.rttMs ?? rttMs) : rttMs,
      domain,
      reason,
      capturedAt: Date.now(),
    });
  }

  storeClientSnapshot(callId: string, { jbFlushesDelta, rttMs, ...sample }: QosSample): void {
    if (!isKnown(callId)) return;
    const before = this.known.get(callId) ?? { callId };
    // Left out when unknown, because a "?" spread last would wipe a measured delay.
    const delay = rttMs === '?' ? {} : { rttMs };
    this.keep({ ...before, ...sample, ...delay, jbFlushes: jbFlushesDelta, metricsAt: Date.now() });
  }

  noteFailure(callId: string, error: Error): void {
    // An error is noted just where nothing is known yet, and in memory alone.
    if (isKnown(callId) && !this.known.has(callId))
      this.known.set(callId, { callId, error: error.message, capturedAt: Date.now() });
  }

  getQosResult(callId: string): QosClientResult | null {
    return this.known.get(callId) ?? null;
  }

  async loadQosResultFromDisk(callId: string): Promise<QosClientResult | null> {
    if (!isKnown(callId)) return null;
    try {
      // The await inside the try matters: a failed read and broken JSON both end as null.
      return JSON.parse(await phone.files.readText(pathOf(callId))) as QosClientResult;
    } catch {
      return null;
    }
  }

  private keep(result: QosClientResult): void {
    // Memory comes first, so a reader gets the new record without waiting for the disk.
    this.known.set(result.callId, result);
    void this.writing.take(result.callId, async () => {
      try {
        await phone.files.makeFolder(folder());
        await phone.files.writeText(pathOf(result.callId), JSON.stringify(result));
      } catch (error) {
        // A failed write is logged and goes no further; the record stays in memory.
        console.log('[qos] persist failed', `callid=${result.callId}`, (error as Error).message);
      }
    });
  }
}

export const clientResults = new ClientResults();
