import { useEffect, useState } from 'react';
import { Belongings } from '../../foundation/belongings';

type PeerConnection = Pick<RTCPeerConnection, 'iceConnectionState' | 'iceGatheringState' | 'connectionState'>;
type StateListener = (before: unknown, state: string) => void;

/** A call, as far as its way to the first sound goes. */
export interface StartingCall {
  readonly state: string | null;
  /** Null until the call has media to send or to wait for. */
  readonly _pc?: PeerConnection | null;
  on?(event: 'stateChanged', listener: StateListener): unknown;
  off?(event: 'stateChanged', listener: StateListener): unknown;
}

export interface Warmup {
  state: string | null;
  ice?: RTCIceConnectionState | undefined;
  gathering?: RTCIceGatheringState | undefined;
  connection?: RTCPeerConnectionState | undefined;
}

/** The browser tells of none of these three by itself. */
const LOOK_EVERY_MS = 500;

const isOver = (state: string | null): boolean => state === 'established' || state === 'terminated';
const isConnected = ({ connection, ice }: Warmup): boolean =>
  ice === 'connected' || ice === 'completed' || connection === 'connected';

const callTexts: Record<string, string> = {
  progress: 'Ringing…',
  proceeding: 'Ringing…',
  ringing: 'Ringing…',
  'early-media': 'Ringing…',
  accepted: 'Establishing media…',
  incoming: 'Incoming call…',
};

/** What a call waits for until both can talk, or null. */
export function warmupText({ state, ice, gathering, connection }: Warmup, hasMedia: boolean): string | null {
  if (isOver(state)) return null;
  if (!hasMedia && (state === 'progress' || state === 'accepted')) return 'Acquiring mic…';
  if (ice === 'failed' || connection === 'failed') return 'Connection failed';
  if (ice === 'checking' || connection === 'connecting') return 'Collecting ICE candidates…';
  if (gathering === 'gathering') return 'Gathering candidates…';
  return callTexts[state ?? ''] ?? null;
}

/** Tells each step at once. Answers a way to stop. */
export function watchWarmup(call: StartingCall, tell: (warmup: Warmup) => void): () => void {
  const looking = new Belongings();
  let last: Warmup = { state: call.state };
  const update = (next: Warmup): void => {
    const isNews = JSON.stringify(next) !== JSON.stringify(last);
    last = next;
    if (isNews) tell(next);
    if (isOver(next.state) || isConnected(next)) looking.release();
  };
  const look = (): void =>
    update({
      state: last.state,
      ice: call._pc?.iceConnectionState,
      gathering: call._pc?.iceGatheringState,
      connection: call._pc?.connectionState,
    });
  const changed: StateListener = (_, state) => update({ ...last, state });
  call.on?.('stateChanged', changed);
  look();
  looking.every(LOOK_EVERY_MS, look);
  return () => {
    call.off?.('stateChanged', changed);
    looking.release();
  };
}

/** How far the call is; what the call itself says of its beginning and end comes first. */
export function useWarmup(call: StartingCall | null): Warmup | null {
  const [seen, setSeen] = useState<{ call: StartingCall; warmup: Warmup } | null>(null);
  useEffect(() => (call ? watchWarmup(call, (warmup) => setSeen({ call, warmup })) : undefined), [call]);
  if (!call) return null;
  return seen?.call === call && !isOver(call.state) ? seen.warmup : { state: call.state };
}
