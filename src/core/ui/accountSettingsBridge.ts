import type { AccountSettings } from '../../foundation/accountSettings';

/** What the registry asks of the root. */
export interface SettingsOwner {
  readonly state: { readonly accountSetting: AccountSettings };
  setAccountSetting(path: string, value: unknown): Promise<unknown>;
}

let owner: SettingsOwner | null = null;

/** The root registers itself while it is built, so that code without a reference to it can reach the settings. */
export function registerApp(app: SettingsOwner): void {
  owner = app;
}

/** The signed-in account's setting at "section.key"; the key may hold dots of its own. */
export function getAccountSetting(path: string): unknown {
  const dot = path.indexOf('.');
  if (dot < 1 || dot === path.length - 1) return undefined;
  return owner?.state.accountSetting[path.slice(0, dot)]?.[path.slice(dot + 1)];
}

/** Done once the value is stored; a value of null takes the key away. */
export async function setAccountSetting(path: string, value: unknown): Promise<unknown> {
  return owner?.setAccountSetting(path, value);
}
