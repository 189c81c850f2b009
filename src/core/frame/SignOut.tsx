import { useEffect, useEffectEvent } from 'react';

/** Being on this route signs the user out: once, and not while drawing. */
export function SignOut({ signOut }: { signOut(): void }): null {
  const leave = useEffectEvent(signOut);
  useEffect(() => leave(), []);
  return null;
}
