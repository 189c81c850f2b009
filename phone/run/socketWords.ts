import type { Identity } from '../../src/platform/sockets';

/** What the page with the phone and the process that listens for it say to each other. */
export const SOCKETS = '/helper/sockets';

export type ToHelper =
  | { what: 'listen'; id: number; port: number; identity?: Identity }
  | { what: 'unlisten'; id: number }
  | { what: 'identity'; id: number }
  | { what: 'end'; connection: number }
  | { what: 'destroy'; connection: number };

export type FromHelper =
  | { what: 'listening'; id: number }
  | { what: 'refused' | 'failed'; id: number; message: string }
  | { what: 'identity'; id: number; identity: Identity }
  | { what: 'connected'; listener: number; connection: number; address: string; port: number }
  | { what: 'closed'; connection: number }
  | { what: 'written'; connection: number; number: number };

const HEAD_BYTES = 8;

/** Bytes of a connection, behind its number and that of the write, which is 0 for what has come in. */
export function packData(connection: number, number: number, bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const packed = new Uint8Array(HEAD_BYTES + bytes.length);
  const head = new DataView(packed.buffer);
  head.setUint32(0, connection);
  head.setUint32(4, number);
  packed.set(bytes, HEAD_BYTES);
  return packed;
}

export function unpackData(packed: Uint8Array): { connection: number; number: number; bytes: Uint8Array } {
  const head = new DataView(packed.buffer, packed.byteOffset, HEAD_BYTES);
  return { connection: head.getUint32(0), number: head.getUint32(4), bytes: packed.subarray(HEAD_BYTES) };
}
