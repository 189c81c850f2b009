import { useEffect, useState } from 'react';
import type { ConferenceCall } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';

const SHOWN_MS = 5000;

/** Somebody in the room writes. */
export function useTyping(call: ConferenceCall): boolean {
  const [isTyping, setIsTyping] = useState(false);
  useEffect(() => {
    let timer: number | null = null;
    const heard = (): void => {
      setIsTyping(true);
      phone.timers.cancel(timer);
      timer = phone.timers.after(SHOWN_MS, () => setIsTyping(false));
    };
    call.on('composingIndication', heard);
    return () => {
      call.off('composingIndication', heard);
      phone.timers.cancel(timer);
    };
  }, [call]);
  return isTyping;
}
