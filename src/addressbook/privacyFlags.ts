import type { AccountSettings } from '../foundation/accountSettings';

type Privacy = AccountSettings[string];

/** The account's own switches by their names on the server: the setting, and what it is in a new account. */
const switches = {
  dnd: ['dnd', false],
  reject_anonymous: ['rejectAnonymous', false],
  reject_non_contacts: ['rejectNonContacts', false],
  read_receipts: ['readReceipts', true],
} as const;
const named = Object.entries(switches);

/** While the app itself holds calls back, do-not-disturb says nothing about the user. */
const compared = (privacy: Privacy): typeof named =>
  privacy['dndSetupOwned'] ? named.filter(([flag]) => flag !== 'dnd') : named;

/** Switches that differ from a new account's, as this phone has them. */
export const flagsHere = (privacy: Privacy): string[] =>
  compared(privacy).flatMap(([flag, [setting, atFirst]]) =>
    Boolean(privacy[setting] ?? atFirst) === atFirst ? [] : flag,
  );

/** The same, as the server has them. */
export const flagsThere = (attributes: Readonly<Record<string, unknown>>, privacy: Privacy): string[] =>
  compared(privacy).flatMap(([flag, [, atFirst]]) => (attributes[flag] === !atFirst ? flag : []));

/** What the server gets to know: a switch that is as in a new account isn't named. */
export const attributesOf = (flags: readonly string[]): Record<string, boolean> =>
  Object.fromEntries(named.flatMap(([flag, [, atFirst]]) => (flags.includes(flag) ? [[flag, !atFirst]] : [])));

/** Settings with their new values, where the flags differ; those that the user has switched meanwhile stay. */
export function turned(privacy: Privacy, before: readonly string[], after: readonly string[]): [string, boolean][] {
  const present = flagsHere(privacy);
  return compared(privacy).flatMap(([flag, [setting, atFirst]]): [string, boolean][] => {
    const isOn = after.includes(flag);
    const isNews = before.includes(flag) !== isOn && present.includes(flag) !== isOn;
    return isNews ? [[setting, isOn ? !atFirst : atFirst]] : [];
  });
}
