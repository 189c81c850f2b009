import { expect, test } from 'vitest';
import { plainText } from './plainText';

test.each([
  [{ text: '1 < 2 &amp; 3' }, '1 < 2 &amp; 3'],
  [{ html: '<p>Tom &amp;\n Jerry</p><p>at <b>12</b>?</p>' }, 'Tom & Jerry\nat 12?'],
  [{ html: '<style>p{}</style><table><tr><td>Soup</td><td>4 &euro;</td></tr></table>' }, 'Soup 4 €'],
  [{ text: 'a<br>b', contentType: 'text/html' }, 'a\nb'],
])('%o says %j', (message, text) => expect(plainText({ contentType: 'text/plain', ...message })).toBe(text));
