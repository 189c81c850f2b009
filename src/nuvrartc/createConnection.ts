import { phone } from '../platform/phone';
import { Connection, type ConnectionOptions } from './Connection';
import type { Connection as ConnectionType } from './types';

/** Connects by itself, and again whenever it loses the server, until it is closed. */
export function createConnection(options: ConnectionOptions): ConnectionType {
  if (!phone.webrtc) throw new Error('WebRTC support not detected');
  return new Connection(options);
}
