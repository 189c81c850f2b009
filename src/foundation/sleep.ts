/** Timers are late when the app is busy, but not by so much. */
const ASLEEP_FROM_MS = 5000;

/** Ask the answer when a timer of that length fires: whether the phone has slept meanwhile, and nobody waits any more. */
export function noticeSleep(ms: number): () => boolean {
  const due = Date.now() + ms;
  return () => Date.now() - due > ASLEEP_FROM_MS;
}
