import { isAnonymous } from '../foundation/addresses';
import { FILE, METADATA } from '../foundation/contentTypes';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import type { Disposition, When } from '../nuvrartc/types';
import { isSamePeer } from './peerAddresses';

/** What a receipt is about: a message as it came, or what its row says of it. */
export interface Receipt {
  id: string;
  /** Who wrote the message. */
  sender: { uri: string };
  timestamp: When;
  contentType?: string;
  /** As a record or its JSON text. */
  metadata?: unknown;
  content?: string;
  /** Nothing is owed, and the row is to say so. */
  saveOnly?: boolean;
}

/**
 * How far the receipts of an incoming message have gone, in the column `received`: 0, its sender has not heard yet that it
 * came; 1, and not yet that it was seen; 2, nothing is owed any more.
 */
export type ReceiptProgress = 0 | 1 | 2;
export const receivedAfter = (state: Disposition): ReceiptProgress => (state === 'delivered' ? 1 : 2);

/** For a receipt that must not go out: what the row says then, and whether also unasked. Null: it goes out. */
export function withheld(
  receipt: Receipt,
  state: Disposition,
  { readReceipts, mayHear }: { readReceipts: boolean; mayHear: boolean },
): { received: ReceiptProgress; always: boolean } | null {
  if (receipt.contentType === FILE && isCallRecording(receipt)) return { received: 2, always: false };
  if (receipt.contentType === METADATA || receipt.saveOnly) return { received: 2, always: true };
  if (state === 'displayed' && !readReceipts) return { received: 2, always: false };
  return mayHear ? null : { received: receivedAfter(state), always: false };
}

/**
 * Where the receipt goes, and which time it names. The record of a file knows the full address, of which the row has only
 * the telephone number. Null when the sender can't be reached.
 */
export function receiptAddress({ sender, timestamp, metadata }: Receipt): { peer: string; timestamp: When } | null {
  const file = recordOf<FileTransferMetadata>(metadata);
  const named = file?.sender?.uri;
  // Whoever writes the record must not be able to send our receipts to somebody else.
  const isSender = typeof named === 'string' && isSamePeer(named, sender.uri);
  const peer = isSender ? named : sender.uri;
  if (isAnonymous(peer)) return null; // whoever calls by a link would learn whose it is
  return peer.includes('@') ? { peer, timestamp: (isSender && file?.timestamp) || timestamp } : null;
}

const isCallRecording = ({ metadata, content }: Receipt): boolean =>
  (recordOf<FileTransferMetadata>(metadata) ?? recordOf<FileTransferMetadata>(content))?.call_recording === true;

function recordOf<Known>(value: unknown): Partial<Known> | null {
  try {
    const record: unknown = typeof value === 'string' ? JSON.parse(value) : value;
    return typeof record === 'object' && record ? record : null;
  } catch {
    return null;
  }
}
