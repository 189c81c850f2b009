const LONGEST = 100;
/** Letters outside the basic plane count once. */
const longer = new RegExp(`^(.{${LONGEST}}).+`, 'su');

/** They turn what follows round: "gnp.exe" would be read as "exe.png". */
export const turning = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** Who calls themselves by an address or a number would be taken for whoever has it. */
const addressOrNumber = /^\S+@\S+$|^[\s()+./_-]*(?:\d[\s()+./_-]*){3,}$/;

/** How somebody calls themselves, as it may be shown; empty for what is no name. */
export function givenName(text: string): string {
  const line = text
    .slice(0, 2 * LONGEST)
    .replace(turning, '')
    .replace(/\p{Cc}+/gu, ' ');
  const name = line.replace(longer, '$1').trim();
  return addressOrNumber.test(name) ? '' : name;
}
