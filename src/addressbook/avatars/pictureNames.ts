export const AVATARS_NAMESPACE = 'avatars';
export const AVATAR_CONTENT_TYPE = 'image/jpeg';

export const safeFileName = (text: string): string => text.replace(/[^\w-]/g, '_').slice(0, 96);

/** What can be the id of somebody who has a picture on the server. */
export const validName = (id: unknown): id is string => typeof id === 'string' && /^[\w-][\w.-]{0,127}$/.test(id);

const extensions: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/jpg': 'jpg',
  'image/webp': 'webp',
  'image/png': 'png',
};

/** "image/PNG; q=1" is a "png". */
export const extensionFor = (contentType: string): string => extensions[plainType(contentType).toLowerCase()] ?? 'bin';
export const plainType = (contentType: string): string => contentType.split(';')[0]!.trim();

/** Each account has its own; the rest of the name is the same on all phones. */
export const accountFolder = (account: string): string => safeFileName(account.replace('@', '_at_'));

export function deviceLabel(device: string | null | undefined, own: string | null): string {
  if (!device) return 'unknown device';
  return device === own ? 'This device' : `Device ${device.slice(0, 8)}`;
}

/** Tells one photo of the phone book from another, by its base64 text. */
export function sourceHash(photo: string): string {
  let fnv = 2_166_136_261;
  let bernstein = 5381;
  for (let at = 0; at < photo.length; at += 1) {
    const unit = photo.charCodeAt(at);
    fnv = Math.imul(fnv ^ unit, 16_777_619) >>> 0;
    bernstein = (Math.imul(bernstein, 33) ^ unit) >>> 0;
  }
  const hexadecimal = (value: number): string => value.toString(16).padStart(8, '0');
  return hexadecimal(fnv) + hexadecimal(bernstein) + photo.length.toString(16);
}

/** What lies on the phone. Nobody fetches a photo from the web for this. */
export const readablePhoto = (photo: unknown): photo is string =>
  typeof photo === 'string' && photo !== '' && !/^https?:/i.test(photo.trim());

export interface StorageChange {
  namespace: string;
  id: string;
  op: 'put' | 'delete';
  device_id?: string;
  etag?: string;
}

/** Null for what is no notice of a change. */
export function parseStorageChanged(content: string): StorageChange | null {
  try {
    const { device_id, etag, id, namespace, op } = JSON.parse(content) as Record<string, unknown>;
    if (typeof namespace !== 'string' || typeof id !== 'string' || (op !== 'put' && op !== 'delete')) return null;
    return {
      namespace,
      id,
      op,
      ...(typeof device_id === 'string' ? { device_id } : {}),
      ...(typeof etag === 'string' ? { etag } : {}),
    };
  } catch {
    return null;
  }
}
