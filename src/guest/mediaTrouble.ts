/** Null when the browser has given what was asked for. */
export function mediaTrouble(error: unknown, wish: 'call' | 'join'): string | null {
  const { name } = error as Error;
  if (name === 'NotAllowedError') return `Please allow the microphone, then ${wish} again.`;
  return name === 'NotFoundError' ? 'There is no microphone.' : null;
}
