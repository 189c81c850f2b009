import { useState } from 'react';
import { useBelongings } from '../../core/ui/screen';
import { phone } from '../../platform/phone';
import { findStoredPassword, fullAddress, isValidLogin, type StoredLogin } from './credentials';

/** So long the button stays busy at least: an answer that flashes by can't be read. */
const SHORTEST_SIGN_IN_MS = 5000;

export interface LoginNeeds {
  /** The server that the user has chosen, verified or not. */
  chosenDomain: string;
  defaultDomain: string;
  serversAccounts: Record<string, StoredLogin>;
  accountPasswords?: Record<string, string> | null;
  handleSignIn(address: string, password: string): Promise<unknown>;
}

export interface Login {
  address: string;
  password: string;
  isValid: boolean;
  isSigningIn: boolean;
  changeAddress(text: string): void;
  changePassword(text: string): void;
  clear(): void;
  /** Both fields as they are stored for a server; empty when nothing is. */
  fill(stored: StoredLogin | undefined): void;
  signIn(): Promise<void>;
  /** A new account signs itself in, and leaves the screen. */
  take(account: { id: string; password: string }): void;
}

/** The address and the password of the sign-in form, and what becomes of them. */
export function useLogin({
  chosenDomain,
  defaultDomain,
  serversAccounts,
  accountPasswords,
  handleSignIn,
}: LoginNeeds): Login {
  const [address, setAddress] = useState('');
  const [password, setPassword] = useState('');
  const [isSigningIn, setSigningIn] = useState(false);
  const owned = useBelongings();
  const isValid = isValidLogin(address, password);

  function fill(stored: StoredLogin | undefined): void {
    setAddress(stored?.account ?? '');
    setPassword(stored?.password ?? '');
  }

  // The accounts are still being loaded when the form is first shown.
  const [seen, setSeen] = useState<typeof serversAccounts | null>(null);
  if (seen !== serversAccounts) {
    setSeen(serversAccounts);
    const stored = serversAccounts[chosenDomain];
    if (!address && stored) fill(stored);
  }

  return {
    address,
    password,
    isValid,
    isSigningIn,
    fill,
    clear: () => fill(undefined),
    changePassword: (text) => setPassword(text.trim()),
    changeAddress(text) {
      const typed = text.trim();
      const stored = password ? null : findStoredPassword(typed, chosenDomain || defaultDomain, accountPasswords ?? {});
      setAddress(typed);
      if (!typed) setPassword('');
      else if (stored) setPassword(stored);
    },
    async signIn() {
      if (!isValid) return;
      phone.keyboard.dismiss();
      setSigningIn(true);
      const longEnough = new Promise<void>((over) => owned.after(SHORTEST_SIGN_IN_MS, over));
      try {
        await handleSignIn(fullAddress(address, defaultDomain), password);
      } catch (error) {
        console.log('Login failed', error);
      }
      await longEnough;
      setSigningIn(false);
    },
    take(account) {
      setAddress(account.id);
      setPassword(account.password);
      setSigningIn(true);
    },
  };
}
