import type { HangupReason } from '../calls/hangupReasons';

export type Route = '/' | '/login' | '/logout' | '/ready' | '/call' | '/conference' | '/preview';

/** Why the route changes: it is logged, and some reasons decide what is tidied up on the way. */
export type RouteChangeReason =
  | HangupReason
  | 'accept_call'
  | 'accept_call_early_route'
  | 'account deleted'
  | 'back to call'
  | 'back to home'
  | 'callKeepStartCall'
  | 'callKeepStartConference'
  | 'cancel_timer_incoming_call'
  | 'conference_really_ended'
  | 'dial_link'
  | 'enrollment'
  | 'fcm_push_accept'
  | 'incoming_call_cancelled'
  | 'local media aquired'
  | 'local media failure'
  | 'media_ready'
  | 'media_ready_prewarm'
  | 'mic_permission_denied'
  | 'no_more_calls'
  | 'os_call_intent'
  | 'phone_permission_denied'
  | 'push_accept_gate_timeout'
  | 'push_launch_accept'
  | 'register failed'
  | 'register failure'
  | 'registered'
  | 'rejected'
  | 'remote_hangup_call'
  | 'select_active_call_contact'
  | 'start_up'
  | 'swap_parked_call_gone'
  | 'user logout'
  | 'websocket disconnected';

export const isCallRoute = (route: Route | null): boolean => route === '/call' || route === '/conference';
