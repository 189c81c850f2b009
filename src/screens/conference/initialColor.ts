const colors = ['#5e7cb2', '#7c5eb2', '#b25e92', '#b27c5e', '#92b25e', '#5eb27c', '#5eb2b2', '#7c8a99'];

/** The same for an address on everybody's screen. */
export function initialColor(address: string): string {
  let hash = 0;
  for (let place = 0; place < address.length; place += 1) hash = (Math.imul(31, hash) + address.charCodeAt(place)) | 0;
  return colors[Math.abs(hash) % colors.length]!;
}

export const initialOf = (name: string): string => /^./u.exec(name)?.[0].toUpperCase() ?? '?';
