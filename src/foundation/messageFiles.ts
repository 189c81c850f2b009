import { phone } from '../platform/phone';

/** "2026-03-07_08-05-01", in UTC: the time of a message as part of a file name. */
export const getSafeTimestamp = ({ timestamp }: { timestamp: Date }): string =>
  timestamp.toISOString().split('.')[0]!.replaceAll(':', '-').replace('T', '_');

/** ".jpeg" for "image/jpeg". */
export const guessExtension = (contentType: string | null | undefined): string =>
  contentType ? `.${contentType.split('/')[1] ?? ''}` : '';

/** True for what the phone can draw. */
export const validateBase64Image = (uri: string): Promise<boolean> =>
  phone.images.size(uri).then(
    () => true,
    () => false,
  );
