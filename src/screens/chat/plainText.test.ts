import { expect, test } from 'vitest';
import { text } from '../../../test/chatOnPhone';
import { plainText, quotedText } from './plainText';

test.each([
  [{ text: '1 < 2 &amp; 3' }, '1 < 2 &amp; 3'],
  [{ html: '<p>Tom &amp;\n Jerry</p><p>at <b>12</b>?</p>' }, 'Tom & Jerry\nat 12?'],
  [{ html: '<style>p{}</style><table><tr><td>Soup</td><td>4 &euro;</td></tr></table>' }, 'Soup 4 €'],
  [{ text: 'a<br>b', contentType: 'text/html' }, 'a\nb'],
])('%o says %j', (message, text) => expect(plainText({ contentType: 'text/plain', ...message })).toBe(text));

test.each([
  ['a place', { contentType: 'application/nuvra-location-sharing', text: '1772712000000|52.3702,4.8952' }, 'Map'],
  ['a file without a word about it', { text: '', metadata: { filename: 'sea.jpg.asc' } }, 'sea.jpg'],
])('above its answer stands for %s what people call it', (_, message, words) =>
  expect(quotedText(text(1, message))).toBe(words),
);
