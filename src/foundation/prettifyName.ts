import { titleCase } from './texts';

/** How a name made of an address is shown: "sales.team_east" as "Sales Team East", a telephone number as it is. */
export function prettifyName(text: string): string {
  if (/^[+\d][\d\s()-]*$/.test(text)) return text;
  const words = text.includes('@') ? '' : text.replace(/[._-]+/g, ' ').trim();
  return words ? titleCase(words) : text.charAt(0).toUpperCase() + text.slice(1);
}
