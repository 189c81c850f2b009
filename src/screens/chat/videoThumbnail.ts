import { phone } from '../../platform/phone';

export interface StillPicture {
  /** The video's path. */
  url: string;
  timeMs?: number;
  maxWidth?: number;
  maxHeight?: number;
  format?: string;
}

/** A still picture of a video; answers its path. */
export async function createThumbnailSafe({
  url,
  timeMs = 1000,
  maxWidth = 512,
  maxHeight = 512,
  format = 'jpeg',
}: StillPicture): Promise<string> {
  const { ThumbnailServiceModule } = phone.modules;
  if (!ThumbnailServiceModule) throw new Error('This phone makes no stills of videos');
  return ThumbnailServiceModule.extract(url, timeMs, maxWidth, maxHeight, format);
}
