import { useEffect } from 'react';
import { phone } from '../../platform/phone';

/** Nobody touches a phone on which they watch somebody. */
export function useScreenOn(): void {
  useEffect(() => {
    phone.callAudio.keepScreenOn(true);
    return () => phone.callAudio.keepScreenOn(false);
  }, []);
}
