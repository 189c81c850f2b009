import type { Asset, MediaAnswer, MediaOptions, Pickers, QrReader } from '../../src/platform/pickers';
import type { Ground } from '../Ground';
import type { Person } from '../Person';
import type { GivenFile } from '../questions';
import type { Run } from '../Run';
import { toBase64 } from '../storage/encoding';
import type { PhoneFiles } from '../storage/PhoneFiles';
import { cleanPath, nameOf } from '../storage/paths';

const fileUrl = (path: string): string => `file://${path}`;

/** A private copy under a fresh name: the app may delete it, and two pictures called "image.jpg" don't meet. */
export async function keepCopy(files: PhoneFiles, folder: string, { name, content }: GivenFile): Promise<string> {
  const place = `${folder}/${crypto.randomUUID()}`;
  const path = `${place}/${nameOf(cleanPath(name.replaceAll('\\', '/'))) || 'file'}`;
  await files.makeFolder(place);
  await files.write(path, content);
  return path;
}

export function pickersFor(ground: Ground, files: PhoneFiles, person: Person, run: Run): Pickers {
  async function asAsset(given: GivenFile, options: MediaOptions): Promise<Asset> {
    const { name, type, content, ...measures } = await ground.fitMedia(given, options);
    const path = await keepCopy(files, '/caches/picked', { name, type, content });
    return {
      uri: fileUrl(path),
      fileName: nameOf(path),
      fileSize: (await files.stat(path)).size,
      type,
      fileType: type,
      ...measures,
      ...(options.includeBase64 && type.startsWith('image/') ? { base64: toBase64(await files.bytes(path)) } : {}),
    };
  }
  const asAnswer = async (given: GivenFile[] | null, options: MediaOptions): Promise<MediaAnswer> =>
    given?.length ? { assets: await Promise.all(given.map((file) => asAsset(file, options))) } : { didCancel: true };
  return {
    async camera(options) {
      const taken = await person.ask(run, 'camera', options);
      return asAnswer(taken && [taken], options);
    },
    async library(options) {
      return asAnswer(await person.ask(run, 'library', options), options);
    },
    async documents({ type = ['*/*'], allowMultiSelection = false }) {
      const given = await person.ask(run, 'documents', { type, allowMultiSelection });
      if (!given?.length)
        throw Object.assign(new Error('User canceled document picker'), { code: 'DOCUMENT_PICKER_CANCELED' });
      return Promise.all(
        given.map(async (file) => ({ uri: fileUrl(await keepCopy(files, '/caches/picked', file)), name: file.name })),
      );
    },
    keepLocalCopy: (wanted) =>
      Promise.all(
        wanted.map(async ({ uri, fileName }) => {
          try {
            const { content } = await files.read(uri);
            const path = await keepCopy(files, '/documents', { name: fileName, type: '', content });
            return { status: 'success' as const, localUri: fileUrl(path) };
          } catch (error) {
            return { status: 'error' as const, copyError: (error as Error).message };
          }
        }),
      ),
  };
}

export const qrReaderFor = (person: Person, run: Run): QrReader => ({
  async scan(over) {
    const data = await person.ask({ over: AbortSignal.any([run.over, over]) }, 'qr', null);
    return data === null ? null : { data };
  },
});
