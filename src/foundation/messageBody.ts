export const isPgpEncryptedBody = (body: unknown): body is string =>
  typeof body === 'string' &&
  body.trimStart().startsWith('-----BEGIN PGP MESSAGE-----') &&
  body.includes('-----END PGP MESSAGE-----');

/** Texts that the user has sent sealed are marked as well, but readable here. */
export const isSealed = ({ content, encrypted }: { content?: unknown; encrypted?: unknown }): boolean =>
  encrypted === 1 && isPgpEncryptedBody(content);
