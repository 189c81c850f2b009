import { expect, test } from 'vitest';
import type { ChatMessage } from '../../foundation/chatMessage';
import { sharedName } from './sharingOut';

test.each([
  [{ filename: 'IMG 1.jpeg.asc' }, { image: 'p' }, 'Photo 20260305-090701-Image.jpeg'],
  [{ filename: 'memo.m4a' }, {}, 'Audio message 20260305-090701-AudioMessage.m4a'],
  [{ filename: 'clip.mov' }, {}, 'Video 20260305-090701-Video.mov'],
  [{ filename: 'Plan A.pdf' }, {}, 'File Plan A.pdf'],
  [{ filename: '../../nuvra.db' }, {}, 'File nuvra.db'],
])('%o is shared as a file of its own', (metadata, message, expected) => {
  const { kind, name } = sharedName({ metadata, ...message } as ChatMessage, new Date(2026, 2, 5, 9, 7, 1));
  expect(`${kind} ${name}`).toBe(expected);
});
