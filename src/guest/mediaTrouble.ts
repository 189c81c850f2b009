/** Why nobody can be heard, as people read it. `wish`: what they came for. */
export function mediaTrouble({ message, name }: Error, wish: 'call' | 'join'): string {
  if (name === 'NotAllowedError') return `Please allow the microphone, then ${wish} again.`;
  return name === 'NotFoundError' ? 'There is no microphone.' : message;
}
