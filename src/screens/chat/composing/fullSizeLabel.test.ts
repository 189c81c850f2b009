import { expect, test } from 'vitest';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { fullSizeLabel } from './fullSizeLabel';

const photo = (filesize?: number): ChatMessage => ({ image: 'p', metadata: { filesize } }) as ChatMessage;
const video = { video: 'v', metadata: {} } as ChatMessage;

test.each([
  [[photo()], 'Full size'],
  [[photo(1_572_864)], 'Full size of 2 MB'],
  [[photo(1_572_864), photo(1_572_864)], 'Full size of 3 MB (2 images)'],
  [[photo(), photo()], 'Full size (2 images)'],
  [[video, video], 'Full size (2 videos)'],
  [[photo(2048), photo(), video], 'Full size of 2 KB (3 items)'],
])('%#: %s', (waiting, label) => expect(fullSizeLabel(waiting)).toBe(label));
