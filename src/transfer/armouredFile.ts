import { crc24Checksum, crc24Init, crc24UpdateFromBase64 } from '../foundation/crc24';
import { phone } from '../platform/phone';

const LINE_LENGTH = 60;
// A multiple of the 45 bytes that fill a line, so that every piece but the last ends with a whole line.
const PIECE_BYTES = 138_240;

/** Rewrites a binary OpenPGP message as armoured text, without holding the whole file. */
export async function armourFile(
  binary: string,
  armoured: string,
  progress?: (done: number, total: number) => void,
): Promise<void> {
  const { files } = phone;
  const { size } = await files.stat(binary);
  let crc = crc24Init();
  await files.writeText(armoured, '-----BEGIN PGP MESSAGE-----\n\n');
  for (let offset = 0; offset < size; offset += PIECE_BYTES) {
    const base64 = await files.readBase64(binary, PIECE_BYTES, offset);
    crc = crc24UpdateFromBase64(crc, base64);
    await files.appendText(armoured, inLines(base64));
    progress?.(Math.min(offset + PIECE_BYTES, size), size);
  }
  await files.appendText(armoured, `=${crc24Checksum(crc)}\n-----END PGP MESSAGE-----\n`);
}

function inLines(base64: string): string {
  let lines = '';
  for (let start = 0; start < base64.length; start += LINE_LENGTH) {
    lines += `${base64.slice(start, start + LINE_LENGTH)}\n`;
  }
  return lines;
}
