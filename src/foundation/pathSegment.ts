/** True for a name that stays one level of a path: no separator, no way up, not empty. */
export const isPathSegment = (name: unknown): name is string =>
  typeof name === 'string' && name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name);

/** The one guard for names that become part of a path; an unsafe one throws. */
export function pathSegment(name: unknown): string {
  if (!isPathSegment(name)) throw new Error(`Not a name for a file or folder: ${JSON.stringify(name)}`);
  return name;
}
