import type { ChatMessage } from '../../../foundation/chatMessage';
import { formatFileSize } from '../formatFileSize';

/** "Full size of 3 MB (2 images)": what would be sent unless it is made smaller. */
export function fullSizeLabel(waiting: readonly ChatMessage[]): string {
  const bytes = waiting.reduce((sum, { metadata }) => sum + (metadata.filesize ?? 0), 0);
  const label = bytes > 0 ? `Full size of ${formatFileSize(bytes)}` : 'Full size';
  if (waiting.length < 2) return label;
  const videos = waiting.filter(({ video }) => video).length;
  const noun = videos === 0 ? 'images' : videos === waiting.length ? 'videos' : 'items';
  return `${label} (${waiting.length} ${noun})`;
}
