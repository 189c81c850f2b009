import type { AnyCall, Call } from '../nuvrartc/types';
import { isCallRoute, type Route, type RouteChangeReason } from './routes';

export interface RouteFacts {
  from: Route | null;
  to: Route;
  reason: RouteChangeReason;
  /** A call was accepted from a push, and has not arrived yet. */
  awaitsCall: boolean;
  /** How many calls the call manager holds. */
  heldCalls: number;
  currentCall: Pick<Call, 'direction'> | null;
}

export type RoutePlan =
  /** The route stays: signing in must not cover the call that opened the app. */
  | 'wait for the call'
  | 'nothing'
  /** Home again from home: the chat closes, or whatever else is open there. */
  | 'tidy up home'
  | 'go'
  /** The route stays: another call goes on. */
  | 'keep the other calls'
  /** Home, and the lost call is placed again from there. */
  | 'redial'
  /** The lost call is placed again while its screen stays. */
  | 'redial in place'
  | 'end the call';

export function planRoute({ from, to, reason, awaitsCall, heldCalls, currentCall }: RouteFacts): RoutePlan {
  const signsIn = reason === 'start_up' && (to === '/ready' || to === '/login');
  if (signsIn && (isCallRoute(from) || awaitsCall)) return 'wait for the call';
  if (to === from) return to === '/ready' ? 'tidy up home' : 'nothing';
  if (to !== '/ready' || reason === 'back to home') return 'go';
  if (reason === 'conference_really_ended' && heldCalls > 0) return 'keep the other calls';
  if (reason === 'outgoing_connection_failed' && currentCall?.direction === 'outgoing')
    return isCallRoute(from) ? 'redial in place' : 'redial';
  return 'end the call';
}

const keepingTheChat = new Set<RouteChangeReason>([
  'start_up',
  'registered',
  'register failure',
  'register failed',
  'websocket disconnected',
  'enrollment',
]);
/** Signing in says nothing about the chat that a notification has opened meanwhile. */
export const closesChat = (reason: RouteChangeReason): boolean => !keepingTheChat.has(reason);

/** A call that still rings when another one ends must not be lost with it. */
export function ringingCallToKeep(
  incomingCall: Call | null,
  reason: RouteChangeReason,
  terminated: { has(id: string): boolean },
): Call | null {
  if (!incomingCall || reason === 'user_hangup_call') return incomingCall;
  return incomingCall.state === 'incoming' && !terminated.has(incomingCall.id) ? incomingCall : null;
}

/** A call that the call manager no longer knows, or that has ended, is only a leftover in the state. */
export function isStaleCall(call: AnyCall, held: ReadonlyMap<string, AnyCall> | undefined): boolean {
  const known = held?.get(call.id);
  return !known || call.state === 'terminated' || known.state === 'terminated';
}

export interface RedialOptions {
  audio: boolean;
  video: boolean;
  participants: string[];
  reconnect: true;
  skipCountdown?: boolean;
}

/** The media of the lost call: as it was asked for, else as it was sent. */
export function redialOptions(asked: Record<string, unknown> | null, sent: readonly MediaStream[]): RedialOptions {
  const askedVideo = asked?.['video'];
  const [stream] = sent;
  return {
    audio: typeof askedVideo !== 'boolean' || asked?.['audio'] !== false,
    video: typeof askedVideo === 'boolean' ? askedVideo : !stream || stream.getVideoTracks().length > 0,
    participants: [],
    reconnect: true,
    ...(asked?.['skipCountdown'] ? { skipCountdown: true } : {}),
  };
}

/** Six digits, as people can read them to each other. */
export const newRoomNumber = (random = Math.random()): string => String(100_000 + Math.floor(random * 900_000));
