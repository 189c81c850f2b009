import type { PstnRules } from '../../accounts/serverConfiguration';
import type { AccountSettings } from '../../foundation/accountSettings';
import { answers, resolves, standIns } from './standIn';

export const pendingAccounts = standIns({
  lookupNuvraServer: resolves<(domain: string, checkOnly?: boolean, force?: boolean) => Promise<void>>(),
  initConfiguration: resolves<(text: string, origin: 'storage' | 'cache' | 'url') => Promise<boolean>>(false),
  applySipBridgeDomain: answers<(domain: string | null, origin?: string) => void>(),
  startWatchingNetwork: answers<() => void>(),
  setAccountSetting: resolves<(path: string, value: unknown) => Promise<AccountSettings | undefined>>(),
  getEffectivePstnRules: answers<() => PstnRules>({}),
  _restoreAccountVideoCodec: answers<() => void>(),
  loadAccounts: resolves<() => Promise<void>>(),
  loadAccount: resolves<() => Promise<void>>(),
  setServerCallerId: resolves<(callerId: string) => Promise<unknown>>(),
  handleSignIn: resolves<(accountId: string, password: string) => Promise<void>>(),
  handleEnrollment:
    resolves<(account: { id: string; password: string; displayName: string; email?: string }) => Promise<void>>(),
  handleRegistration: answers<(accountId: string, password: string, origin: string) => void>(),
  connectToNuvraServer: answers<(close?: boolean, caller?: string) => void>(),
  respawnConnection: answers<(reason?: string) => void>(),
  closeConnection: answers<(reason?: string) => void>(),
  logout: answers<(options?: { skipRoute?: boolean }) => void>(),
});
