/** Phone-book data is found by address or name, however it is written. */
export function lookupKey(text: string | null | undefined): string {
  return (text ?? '').trim().toLowerCase();
}

export function pictureUri(location: string | null | undefined): string | null {
  const plain = (location ?? '').trim();
  return plain.startsWith('/') ? `file://${plain}` : plain || null;
}

/** `caches` is the app's folder on iOS, which moves with each installation: files in an older one are gone. */
export function isPictureUsable(location: string | null | undefined, caches: string | null): boolean {
  const plain = (location ?? '').trim();
  const [present, stored] = [containerOf(caches ?? ''), containerOf(plain)];
  return plain !== '' && (!present || !stored || stored === present);
}

/** What is stored of it: nothing when the next installation of the app will not find it. */
export function storablePicture(location: string | null | undefined, caches: string | null): string {
  const plain = (location ?? '').trim();
  return caches && containerOf(plain) ? '' : plain;
}

function containerOf(location: string): string | null {
  return /^(?:file:\/\/)?\/(?:.*\/)?Containers\/Data\/Application\/([^/]+)/.exec(location)?.[1] ?? null;
}
