const pictures = ['.png', '.jpg', '.jpeg', '.gif', '.tiff', '.tif'];
const sounds = ['.mp3', '.opus', '.wav', '.m4a', '.aac', '.flac', '.ogg', '.oga'];
const videos = ['.mpeg', '.mp4', '.webm', '.ogg', '.mpg', '.mov'];
const VOICE_MESSAGE = 'nuvra-audio-recording';

export type FileKind = 'image' | 'audio' | 'video' | 'other';

export function isImage(name: unknown, contentType?: string | null): boolean {
  return isKind('image/', pictures, name, contentType);
}

export function isAudio(name: unknown, contentType?: string | null): boolean {
  return isKind('audio/', sounds, name, contentType) || (typeof name === 'string' && name.startsWith(VOICE_MESSAGE));
}

/** Also true for ".ogg", which counts as a sound: ask `isAudio` first, or `fileKind`. */
export function isVideo(name: unknown, contentType?: string | null): boolean {
  return isKind('video/', videos, name, contentType);
}

export function fileKind(name: unknown, contentType?: string | null): FileKind {
  if (isImage(name, contentType)) return 'image';
  if (isAudio(name, contentType)) return 'audio';
  return isVideo(name, contentType) ? 'video' : 'other';
}

/** Nothing is missing in an empty document. An empty picture, sound, film or sealed file was broken off on its way. */
export function isWholeCopy(size: number, path: string, name: unknown, contentType?: string | null): boolean {
  return size > 0 || (!path.endsWith('.asc') && fileKind(name, contentType) === 'other');
}

/** An encrypted file carries its own name and ".asc". */
export function withoutAsc(name: string): string {
  return name.endsWith('.asc') ? name.slice(0, -'.asc'.length) : name;
}

function isKind(type: string, endings: string[], name: unknown, contentType?: string | null): boolean {
  if (typeof name !== 'string' || !name) return false;
  if (typeof contentType === 'string' && contentType.startsWith(type)) return true;
  const plain = withoutAsc(name).toLowerCase();
  return endings.some((ending) => plain.endsWith(ending));
}
