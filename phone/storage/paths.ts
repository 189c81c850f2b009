/** The phone's own folders as the app knows them. */
export const ROOTS = { documents: '/documents', caches: '/caches' };

/** "file:///documents/a/../b.txt" becomes "/documents/b.txt"; ".." never climbs out of the phone. */
export function cleanPath(path: string): string {
  const names: string[] = [];
  for (const name of path.replace(/^file:\/\//, '').split('/')) {
    if (name === '..') names.pop();
    else if (name !== '' && name !== '.') names.push(name);
  }
  return `/${names.join('/')}`;
}

export const parentOf = (path: string): string => path.slice(0, path.lastIndexOf('/')) || '/';
export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);
export const isWithin = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(folder === '/' ? '/' : `${folder}/`);
