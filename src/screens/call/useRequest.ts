import { useRef, useState } from 'react';
import { useBelongings } from '../../core/ui/screen';

/** The other side sees the question for so long. */
export const REQUEST_LASTS_MS = 60_000;

export interface SentRequest {
  isPending: boolean;
  /** `send` may throw: then nothing was asked. `expired`: nobody has answered. */
  ask(id: string, send: () => void, expired?: () => void): void;
  /** Answers whether the answer is to this question. */
  answered(id: string): boolean;
}

/** A question to the other side of a call: one at a time, and for a minute. */
export function useRequest(): SentRequest {
  const owned = useBelongings();
  const [isPending, setPending] = useState(false);
  const open = useRef<{ id: string; forget: () => void } | null>(null);
  const close = (): void => {
    open.current?.forget();
    open.current = null;
    setPending(false);
  };
  return {
    isPending,
    ask(id, send, expired) {
      if (open.current) return;
      try {
        send();
      } catch (error) {
        return console.log('[request] send threw:', error);
      }
      const forget = owned.after(REQUEST_LASTS_MS, () => {
        close();
        expired?.();
      });
      open.current = { id, forget };
      setPending(true);
    },
    answered(id) {
      if (open.current?.id !== id) return false;
      close();
      return true;
    },
  };
}
