export const isPgpEncryptedBody = (body: unknown): body is string =>
  typeof body === 'string' &&
  body.trimStart().startsWith('-----BEGIN PGP MESSAGE-----') &&
  body.includes('-----END PGP MESSAGE-----');
