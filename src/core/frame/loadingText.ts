import { INCOMING_CALL_LOADING_TEXT } from '../../foundation/constants';
import { operations } from '../operations';
import { isCallRoute, type Route } from '../routes';
import type { AppState } from '../state';

/** Waiting for a call and any other work never take the dialog from each other. */
export function mayChangeLoading(
  reason: string,
  { incomingCallUUID, loading }: Pick<AppState, 'incomingCallUUID' | 'loading'>,
): boolean {
  if (reason === 'incoming_call_timeout') return true;
  if (reason === 'incoming_call') return !loading || loading === INCOMING_CALL_LOADING_TEXT;
  return loading !== INCOMING_CALL_LOADING_TEXT || !incomingCallUUID;
}

/** On the call screens the call itself shows that it is being connected again. */
export const loadingText = (
  {
    loading,
    reconnectingCall,
    syncConversations,
  }: Pick<AppState, 'loading' | 'reconnectingCall' | 'syncConversations'>,
  route: Route | null,
): string | null => (reconnectingCall && !syncConversations && !isCallRoute(route) ? 'Reconnecting call...' : loading);

export const loadingTexts = operations({
  /** Null or an empty text hides the loading dialog. */
  updateLoading(text: string | null, reason = ''): void {
    if (mayChangeLoading(reason, this.state)) this.setState({ loading: text });
  },
});
