import { expect, test } from 'vitest';
import { type HtmlBlock, htmlLayout } from './htmlLayout';

/** As a person would draw it in a mail: one line a block, links in angle brackets, bold in stars. */
function sketch(blocks: HtmlBlock[], indent = ''): string {
  return blocks.map((block) => indent + sketchOf(block, indent)).join('\n');
}

function sketchOf(block: HtmlBlock, indent: string): string {
  const inner = (blocks: HtmlBlock[]): string => sketch(blocks, `${indent}  `).trim();
  switch (block.kind) {
    case 'text':
      return block.runs
        .map(({ address, look, text }) => (address ? `${text}<${address}>` : look.fontWeight ? `*${text}*` : text))
        .join('')
        .trimEnd();
    case 'picture':
      return `[${block.address}]`;
    case 'line':
      return '---';
    case 'item':
      return `${block.marker} ${inner(block.blocks)}`;
    case 'table':
      return block.rows.map((row) => row.map(({ blocks }) => inner(blocks)).join(' | ')).join('\n');
    default:
      return `${block.kind}: ${inner(block.blocks)}`;
  }
}

test.each([
  [
    'links and texts that speak of colours',
    '<a href="https://example.org/a">site</a><script>alert(1)</script> Favourite color: blue',
    'site<https://example.org/a> Favourite color: blue',
  ],
  [
    'addresses in texts, but not in links',
    'see http://a.example/b <a href="https://c.example">https://c.example</a>',
    'see http://a.example/b<http://a.example/b> https://c.example<https://c.example>',
  ],
  [
    'links of all kinds',
    '<a href="example.org/a">a</a> <a href="//b.example">b</a> <a href="mailto:bob@b.example">c</a>',
    'a<https://example.org/a> b<https://b.example> c<mailto:bob@b.example>',
  ],
  ['blanks as in a browser', '  <p>\n a <b> b </b>\n c </p>\n <p> </p>', 'a *b *c'],
  ['lines', 'a<br>b<div>c</div><div><div>d</div></div>e', 'a\nb\nc\nd\ne'],
  ['lists in lists', '<ol start="3"><li>a</li><li>b<ul><li>c</ul></ol>', '3. a\n4. b\n  • c'],
  ['tables', '<table><caption>x</caption><tr><th>a<th>b<tr><td colspan=2>c</table>', '*x*\n*a* | *b*\nc'],
  ['code as it was typed', '<pre>if  (a)\n  b</pre>', 'code: if  (a)\n  b'],
  [
    'quotes, pictures and rules',
    '<blockquote>a</blockquote><img src="https://b.example/c.png"><hr>',
    'quote: a\n[https://b.example/c.png]\n---',
  ],
  ['pictures that may not load by their names', '<img src="javascript:x" alt="a">', 'a'],
])('HTML keeps its %s', (_, html, expected) => expect(sketch(htmlLayout(html))).toBe(expected));

test.each([
  ['paragraphs', '<p>word</p>', 1000, 100],
  ['items', '<ul><li>a</li></ul>', undefined, 1000],
  ['one list', `<ul>${'<li>a</li>'.repeat(50_000)}</ul>`, undefined, 1000],
  ['one table', `<table>${'<tr><td>a</td></tr>'.repeat(50_000)}</table>`, undefined, 1000],
  ['links', '<a href="https://a.example">a</a>', undefined, 1000],
])('of a message with %s without end, only what fits is laid out', (_, html, room, most) => {
  const parts = (blocks: HtmlBlock[]): number =>
    blocks.reduce((sum, block) => {
      if (block.kind === 'text') return sum + Math.max(1, block.runs.filter(({ address }) => address).length);
      if (block.kind === 'table') return sum + block.rows.length;
      return sum + 1;
    }, 0);
  const laidOut = parts(htmlLayout(html.length > 1000 ? html : html.repeat(10_000), room));
  expect(laidOut).toBeGreaterThan(10);
  expect(laidOut).toBeLessThanOrEqual(most);
});
