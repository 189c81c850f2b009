import { isDialogOpen } from '../../core/ui/openDialogs';
import { phone } from '../../platform/phone';

/** Leaves a picture alone after a while, but takes no menu away with its bar. Answers how to stop it. */
export function hideLater(ms: number, hide: () => void): () => void {
  const timer = phone.timers.every(ms, () => {
    if (isDialogOpen()) return;
    phone.timers.cancel(timer);
    hide();
  });
  return () => phone.timers.cancel(timer);
}
