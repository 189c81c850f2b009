import { phone } from '../platform/phone';
import { armourFile } from './armouredFile';

const AT_START = 0.1;
const BEFORE_END = 0.99;

/**
 * Writes the sealed copy beside a file, and answers its path. Always anew: what an earlier try left may be for a key that
 * the peer has lost since.
 */
export async function sealFile(path: string, publicKeys: string, progress: (share: number) => void): Promise<string> {
  const sealed = `${path}.asc`;
  const [binary, growing] = [`${path}.tmp`, `${sealed}.tmp`];
  try {
    progress(AT_START);
    await phone.pgp.encryptFile(path, binary, publicKeys);
    await armourFile(binary, growing, (done, total) => progress(AT_START + (done / total) * (BEFORE_END - AT_START)));
    await phone.files.move(growing, sealed);
    progress(1);
    return sealed;
  } finally {
    await Promise.allSettled([binary, growing].map(phone.files.remove));
  }
}
