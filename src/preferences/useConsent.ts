import { useState } from 'react';
import type { Disclaimer } from '../core/ui/disclaimers';

export interface Consent {
  isGiven: boolean;
  give(): void;
  withdraw(): void;
}

/** A disclaimer's answer as it was when the preferences opened, and as it is changed there. */
export function useConsent(disclaimer: Disclaimer): Consent {
  const [isGiven, setGiven] = useState(() => disclaimer.readAcknowledged());
  return {
    isGiven,
    give() {
      setGiven(true);
      disclaimer.setAcknowledged().catch(notStored);
    },
    withdraw() {
      setGiven(false);
      disclaimer.clearAcknowledged().catch(notStored);
    },
  };
}

const notStored = (error: Error): void => console.log('[preferences] consent not stored:', error.message);
