/*
 * Sends the other side a request for its screen and turns the outcome into a short notice.
 * useRequest keeps the open question: send gives it an id, the step that sends the message and the
 * step for no response, and an event counts only if its requestId is recognised there.
 */
import { useRef, useState } from 'react';
import { CAP_SCREEN_SHARING } from '../../../calls/callCapabilities';
import { useBelongings } from '../../../core/ui/screen';
import { SCREEN_SHARING } from '../../../foundation/contentTypes';
import { phone } from '../../../platform/phone';
import type { CallScreenProps } from '../CallScreenProps';
import { peerLabel } from '../peerLabel';
import { REQUEST_LASTS_MS, useRequest } from '../useRequest';
import { useCallEvent } from './useCallNews';

const NOTICE_LASTS_MS = 5000;

export interface ScreenRequest {
  isPending: boolean;
  /** What has become of the last question. */
  notice: string | null;
  /** Null when the other side has no screen to show. */
  send: (() => void) | null;
}

/** Asks to see the other side's screen. */
export function useScreenRequest(screen: CallScreenProps): ScreenRequest {
  const { call } = screen;
  const { answered, ask, isPending } = useRequest();
  const owned = useBelongings();
  const [notice, setNotice] = useState<string | null>(null);
  const hide = useRef<(() => void) | null>(null);
  const show = (text: string): void => {
    // The timer of the notice before has to go first: a text shown 3 s after another would
    // otherwise be cleared after 2 s instead of 5.
    hide.current?.();
    setNotice(text);
    hide.current = owned.after(NOTICE_LASTS_MS, () => setNotice(null));
  };
  const label = peerLabel(screen);
  useCallEvent<{ callId: string; requestId: string; accepted: boolean }>(
    call,
    'nuvraScreenShareRequestResolved',
    ({ accepted, requestId }) => {
      if (answered(requestId))
        show(accepted ? `${label} accepted — waiting for the screen…` : `${label} declined to share the screen`);
    },
  );
  const canShare = call?._nuvraPeerCapabilities?.includes(CAP_SCREEN_SHARING) === true;
  const send = (): void => {
    const id = phone.crypto.uuid();
    // Travels as an absolute time in UTC, reckoned from this phone's clock.
    const expires = new Date(Date.now() + REQUEST_LASTS_MS).toISOString();
    ask(
      id,
      () => {
        // The call can't be null here: canShare is true only with a call, and send is handed out
        // only then.
        call!.sendMessage(JSON.stringify({ action: 'request', id, expires }), SCREEN_SHARING, {}, (error) => {
          if (error) console.log('[screen-request] send failed:', error);
        });
        console.log('[screen-request] sent -> peer, reqId=', id);
      },
      () => show(`${label} did not respond to the screen request`),
    );
  };
  return { isPending, notice, send: canShare ? send : null };
}
