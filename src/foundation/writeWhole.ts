import { phone } from '../platform/phone';

/** All of it or nothing: what a full disk has cut off is neither taken for the file nor left behind. */
export async function writeWhole(path: string, content: string | Uint8Array): Promise<void> {
  const growing = `${path}.part`;
  try {
    if (typeof content === 'string') await phone.files.writeText(growing, content);
    else await phone.files.writeBytes(growing, content);
    await phone.files.move(growing, path);
  } catch (error) {
    await phone.files.remove(growing).catch(() => undefined);
    throw error;
  }
}
