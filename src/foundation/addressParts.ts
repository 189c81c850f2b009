/** What stands before the first "@": the whole text when there is none. */
export function userPart(address: string): string {
  const at = address.indexOf('@');
  return at < 0 ? address : address.slice(0, at);
}

/** The first "@" and what follows it, or nothing. */
export function atDomain(address: string): string {
  const at = address.indexOf('@');
  return at < 0 ? '' : address.slice(at);
}

export function domainOf(address: string): string {
  return atDomain(address).slice(1).trim().toLowerCase();
}

export function uriUsername(address: string): string {
  return userPart(address).trim().toLowerCase();
}
