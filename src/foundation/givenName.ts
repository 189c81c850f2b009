const LONGEST = 100;
/** Letters outside the basic plane count once. */
const longer = new RegExp(`^(.{${LONGEST}}).+`, 'su');

/** They turn what follows round: "gnp.exe" would be read as "exe.png". */
const turning = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** Signs of no width, or nearly none. */
const unseen = /[\p{Default_Ignorable_Code_Point}\u2000-\u200A\u202F\u205F\u2800]/gu;

/** Nothing in it is turned round, or pushed out of sight. */
export const inOneLine = (text: string): string => text.replace(turning, '').replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ');

/** How somebody calls themselves, as it may be shown; empty for what is no name. */
export function givenName(text: string): string {
  const name = inOneLine(text.slice(0, 2 * LONGEST))
    .replace(longer, '$1')
    .trim();
  const read = name.replace(unseen, '').normalize('NFKC').trim(); // other signs look the same
  return read === '' || namesAnother(read) ? '' : name;
}

/** Who calls themselves by an address or a number would be taken for whoever has it. */
function namesAnother(read: string): boolean {
  const digits = read.match(/\p{Nd}/gu)?.length ?? 0;
  const isNumber = digits > 2 && !/\p{L}/u.test(read);
  return isNumber || /\S@\S|(?:\+|(?<!\d)0)[\d\s()./_-]{7,}/.test(read);
}
