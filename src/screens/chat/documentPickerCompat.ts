import { isPathSegment } from '../../foundation/pathSegment';
import type { PickedDocument, Pickers } from '../../platform/pickers';
import { phone } from '../../platform/phone';

export interface CopiedDocument extends PickedDocument {
  /** The app's own copy: what was picked may be gone any moment. Null when there is none, and why. */
  fileCopyUri: string | null;
  copyError: string | null;
}

export const types = { allFiles: '*/*' };

export const errorCodes = { OPERATION_CANCELED: 'DOCUMENT_PICKER_CANCELED' };

export const isErrorWithCode = (error: unknown): error is { code: string } =>
  typeof (error as { code?: unknown } | null)?.code === 'string';

export const isCancel = (error: unknown): boolean =>
  isErrorWithCode(error) && error.code === errorCodes.OPERATION_CANCELED;

export const keepLocalCopy: Pickers['keepLocalCopy'] = (files) => phone.pickers.keepLocalCopy(files);

/** In the order picked. One file that can't be copied doesn't hold up the others. */
export async function pick(options: Parameters<Pickers['documents']>[0] = {}): Promise<CopiedDocument[]> {
  return Promise.all((await phone.pickers.documents(options)).map(withCopy));
}

async function withCopy(document: PickedDocument): Promise<CopiedDocument> {
  const failed = (copyError = 'Not copied'): CopiedDocument => ({ ...document, fileCopyUri: null, copyError });
  try {
    const [copy] = await keepLocalCopy([{ uri: document.uri, fileName: fileNameFor(document) }]);
    if (!copy) return failed('keepLocalCopy returned no result');
    const { copyError, localUri, status } = copy;
    return status === 'success' && localUri
      ? { ...document, fileCopyUri: localUri, copyError: null }
      : failed(copyError);
  } catch (error) {
    return failed((error as Error).message);
  }
}

/** A name can hold a path, also in disguise: the copy stays in its folder. */
export function fileNameFor({ name, uri }: Partial<PickedDocument>): string {
  const last = (name || nameIn(uri ?? '')).split(/[/\\]/).at(-1);
  return isPathSegment(last) ? last : 'document';
}

function nameIn(uri: string): string {
  const last = uri.slice(uri.lastIndexOf('/') + 1);
  try {
    return decodeURIComponent(last.split('?', 1)[0]!);
  } catch {
    return last;
  }
}
