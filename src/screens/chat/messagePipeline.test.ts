import { expect, test } from 'vitest';
import { text } from '../../../test/chatOnPhone';
import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE, LOCATION } from '../../foundation/contentTypes';
import { type Wanted, wantedMessages } from './messagePipeline';

const file = (filesize: number): Partial<ChatMessage> => ({
  contentType: FILE,
  metadata: { filename: 'plan.pdf', filesize },
});
const messages = [
  text(7, { text: 'Lunch at 12?', pinned: true }),
  text(6, { contentType: LOCATION }),
  text(5, { text: 'Look: https://example.org' }),
  text(4, file(10)),
  text(3, file(30)),
  text(2, { text: 'LUNCHBOX', createdAt: new Date(2026, 1, 28, 23, 30) }),
  text(1, { createdAt: new Date(2026, 1, 28, 23, 30) }),
];
const captions = new Map([['m4', 'The lunch menu']]);
const everything: Wanted = {
  category: null,
  orderBy: 'timestamp',
  sortOrder: 'desc',
  searchString: '',
  period: null,
  pinned: false,
};

test('a search reads HTML as people do', () => {
  const html = '<div>Caf&eacute;</div>';
  const letter = text(1, { contentType: 'text/html', text: html, html });
  const find = (searchString: string): readonly ChatMessage[] =>
    wantedMessages([letter], captions, { ...everything, searchString });
  expect(find('café')).toEqual([letter]);
  expect(find('div')).toEqual([]);
});

test.each<[string, Partial<Wanted>, number[]]>([
  ['nothing', {}, [7, 6, 5, 4, 3, 2, 1]],
  ['one letter, which is no search', { searchString: 'l' }, [7, 6, 5, 4, 3, 2, 1]],
  ['a word of a text or a caption, in any case', { searchString: 'lUnch' }, [7, 4, 2]],
  ['the oldest first; of the same moment by their ids', { sortOrder: 'asc' }, [1, 2, 3, 4, 5, 6, 7]],
  ['places', { category: 'location' }, [6]],
  ['links', { category: 'links' }, [5]],
  ['texts', { category: 'text' }, [7, 5, 2, 1]],
  ['documents', { category: 'other' }, [4, 3]],
  ['pictures', { category: 'image' }, []],
  ['what is pinned', { pinned: true }, [7]],
  ['a month, by the local calendar', { period: '2026-02' }, [2, 1]],
  ['the largest files', { orderBy: 'size' }, [3, 4]],
  ['the smallest files', { orderBy: 'size', sortOrder: 'asc' }, [4, 3]],
  ['places by their size, which they have none of', { orderBy: 'size', category: 'location' }, [6]],
])('who asks for %s', (_, wanted, numbers) => {
  const found = wantedMessages(messages, captions, { ...everything, ...wanted });
  expect(found.map(({ _id }) => Number(_id.slice(1)))).toEqual(numbers);
});
