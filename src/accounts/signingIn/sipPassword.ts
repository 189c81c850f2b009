/** Null when it will do, else what to tell the user. */
export function validateSipPassword(password: string): string | null {
  if (password.length < 6) return 'Password must be at least 6 characters, with upper case, lower case, and a number.';
  const hasAllKinds = [/[a-z]/, /[A-Z]/, /\d/].every((kind) => kind.test(password));
  return hasAllKinds ? null : 'Password must include upper case, lower case, and a number.';
}
