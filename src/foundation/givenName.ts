const LONGEST = 100;
/** Letters outside the basic plane count once. */
const longer = new RegExp(`^(.{${LONGEST}}).+`, 'su');

/** They turn what follows round: "gnp.exe" would be read as "exe.png". */
export const turning = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** How somebody calls themselves, as it may be shown; empty for what is no name. */
export function givenName(text: string): string {
  const line = text
    .slice(0, 2 * LONGEST)
    .replace(turning, '')
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ');
  const name = line.replace(longer, '$1').trim();
  return namesAnother(name) ? '' : name;
}

/** Who calls themselves by an address or a number would be taken for whoever has it. */
function namesAnother(name: string): boolean {
  const read = name.normalize('NFKC').replace(/\p{Cf}/gu, ''); // other signs look the same, and some can't be seen
  const digits = read.match(/\p{Nd}/gu)?.length ?? 0;
  const isNumber = digits > 2 && !/\p{L}/u.test(read);
  return isNumber || /\S@\S|[+0][\d\s()./_-]{7,}/.test(read);
}
