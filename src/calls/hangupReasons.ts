/** Why a call is hung up. It is logged, and decides what its user sees next. */
export type HangupReason =
  | 'accept_new_call'
  | 'accepted_conference_request'
  | 'answer_failed'
  | 'autodialer_hangup'
  | 'callkeep_hangup_call'
  | 'cancel_media'
  | 'cancelled_call'
  | 'connection_failed'
  | 'escalate_to_conference'
  | 'local_media_timeout'
  | 'outgoing_connection_failed'
  | 'stop_preview'
  | 'swap_park_failed'
  | 'timeout'
  | 'user_cancel_call'
  | 'user_cancelled'
  | 'user_cancelled_conference'
  | 'user_hangup_call'
  | 'user_hangup_conference'
  | 'user_hangup_conference_confirmed'
  | 'user_hangup_local_media'
  | 'user_reject_call';

/** In the app, or on the phone's own call screen. */
export const isByUser = (reason: HangupReason): boolean =>
  reason.startsWith('user_') || reason === 'callkeep_hangup_call';
