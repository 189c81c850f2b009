/** What a call tells of the keys that its two phones agree on. */

/** Only "key-active" is proven: what comes was opened here, with the agreed key. */
export type ZrtpState = 'idle' | 'probing' | 'key-agreed' | 'key-active' | 'failed';

/** Whether both phones still hold the secret that they kept of an earlier call. */
export type Continuity = 'first-time' | 'one-sided-local' | 'one-sided-peer' | 'verified' | 'mismatch';

/** "sdes": the call is sealed from phone to server only. */
export type EncryptionMode = 'sdes' | 'zrtp_optional' | 'zrtp_mandatory';

export interface ZrtpFailure {
  reason: string;
  detail: string;
}

/** The figures of a call whose media don't arrive. */
export interface MediaDiagnosis {
  /** Milliseconds since 1970. */
  capturedAt: number;
  role: 'caller' | 'callee';
  negotiatedVersion: number;
  sendersInstalled: boolean;
  encryptedKinds: ('audio' | 'video')[];
  continuity: Continuity;
  iceConnectionState: string;
  inboundCount: number;
  transportBytesReceived: number;
  selectedCandidatePairId: string | null;
  inbound: {
    kind: string;
    ssrc: number | null;
    packetsReceived: number;
    bytesReceived: number;
    jitter: number | null;
    codec: string | null;
  }[];
  pairs: { id: string; state: string; nominated: boolean; bytesReceived: number; bytesSent: number }[];
  /** The same for the log, a line each. */
  inboundLines: string[];
  pairLines: string[];
}

export type ZrtpCallEvents = {
  zrtpStateChanged: [state: ZrtpState];
  zrtpMandatoryFailed: [failure: ZrtpFailure];
  zrtpStrictH264VideoDrop: [drop: ZrtpFailure];
  zrtpMediaStuckChanged: [change: { stuck: boolean; snapshot: MediaDiagnosis | null }];
  zrtpMediaDiagUpdated: [update: { snapshot: MediaDiagnosis }];
  zrtpRs1Update: [update: { uri: string; device_id: string | null; rs1_hex: string; continuity: Continuity }];
  zrtpRs1Clear: [clear: { uri: string; device_id: string | null }];
};
