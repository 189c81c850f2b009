import { useState } from 'react';
import { domainFromCode } from './serverChoice';

export interface ServerChoiceNeeds {
  /** The server in use. */
  nuvraDomain: string;
  NuvraServerDiscoveryResult: string | null;
  lookupNuvraServer(domain: string, checkOnly?: boolean, force?: boolean): Promise<unknown>;
  resetNuvraServerStatus(): void;
}

export interface ServerChoice {
  domain: string;
  isOpen: boolean;
  /** The server has answered: the next press switches to it. */
  isVerified: boolean;
  /** Opens the chooser, or closes it and returns to the server in use. */
  toggle(): void;
  type(text: string): void;
  verify(): void;
  use(domain: string): void;
  readCode(text: string): void;
}

/** Another server is chosen in two steps: it is verified, then used. */
export function useServerChoice({
  nuvraDomain,
  NuvraServerDiscoveryResult,
  lookupNuvraServer,
  resetNuvraServerStatus,
}: ServerChoiceNeeds): ServerChoice {
  const [domain, setDomain] = useState(nuvraDomain);
  const [isOpen, setOpen] = useState(false);
  const [isVerified, setVerified] = useState(false);

  const [lastResult, setLastResult] = useState(NuvraServerDiscoveryResult);
  if (lastResult !== NuvraServerDiscoveryResult) {
    setLastResult(NuvraServerDiscoveryResult);
    if (NuvraServerDiscoveryResult === 'ready') setVerified(true);
  }

  return {
    domain,
    isOpen,
    isVerified,
    toggle() {
      resetNuvraServerStatus();
      setVerified(false);
      setOpen(!isOpen);
      if (!isOpen) return;
      setDomain(nuvraDomain);
      void lookupNuvraServer(nuvraDomain, true);
    },
    type: (text) => setDomain(text.trim()),
    verify: () => void lookupNuvraServer(domain, true),
    use(chosen) {
      setDomain(chosen);
      setOpen(false);
      setVerified(false);
      if (chosen) void lookupNuvraServer(chosen, false, true);
    },
    readCode: (text) => setDomain(domainFromCode(text)),
  };
}
