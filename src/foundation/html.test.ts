import { expect, test } from 'vitest';
import { cleanHtml, containsUrl, html2text } from './html';
import { safeHtml, sanitizeHtml } from './safeHtml';

test('a message cannot restyle the page around it, and is otherwise left as it was', () => {
  const html = '<!DOCTYPE html><META charset="a>b"><Style x>p{}</p></STYLE ><p CLASS=a>A &amp; b < c</p><!-- note -->';
  expect(cleanHtml(html)).toBe('<p CLASS=a>A &amp; b < c</p><!-- note -->');
  expect(cleanHtml(null)).toBeNull();
});

test('the text of a message has neither tags nor scripts', () => {
  const html = '<p title="a > b">One<br>&nbsp;two</p><script>if (a<b) "</p>"</script><!-- x -->&lt;3 <3 <style>x';
  expect(html2text(html)).toBe('One two&lt;3 <3 ');
});

test.each([
  ['see HTTPS://x', undefined, true],
  [undefined, '<a href="www.example">', true],
  ['my-shop.company/x', '', true],
  ['a http:// b', null, false],
  ['end.Command', '', true],
  ['v1.2, ok.', '', false],
  [undefined, undefined, false],
])('"%s" with %s holds a link: %s', (text, html, expected) => expect(containsUrl(text, html)).toBe(expected));

test.each([
  ['scripts', 'a<script>alert(1)</script>b<scr<script>ipt>c', 'ab<div>ipt&gt;c</div>'],
  ['events', '<b onclick="x()" ONLOAD=x title="t">a</b>', '<b title="t">a</b>'],
  ['script links', '<a href=" java\nscript:x()">a</a><a href="&#106;avascript:x()">b</a>', '<a>a</a><a>b</a>'],
  ['data links', '<a href="data:text/html,x">a</a><img src="data:image/svg+xml,x">', '<a>a</a><img>'],
  ['frames and drawings', '<iframe srcdoc="x">a</iframe><svg><a href="x">b</a></svg><noscript><b>c</noscript>d', 'd'],
  [
    'styles that load',
    '<p style="color:red;background-color:url(//x);position:fixed;color:\\75rl(x)">a',
    '<p style="color: red">a</p>',
  ],
  [
    'quotes in attributes',
    `<b title='"><img src=x onerror=y>'>a</b>`,
    '<b title="&quot;&gt;&lt;img src=x onerror=y&gt;">a</b>',
  ],
  ['text that looks like markup', '&lt;script&gt;x&lt;/script&gt;', '&lt;script&gt;x&lt;/script&gt;'],
  ['tags without an end', 'a<b title="x>b', 'a'],
  ['comments that hide tags', '<!--><script>x</script>-->a', '--&gt;a'],
])('no %s come through', (_, html, safe) => expect(sanitizeHtml(html)).toBe(safe));

test.each([
  ['<a href="https://example.org/a?b=1&amp;c=2">site</a>', '<a href="https://example.org/a?b=1&amp;c=2">site</a>'],
  ['<html><head><title>x</title></head><body><p>a<p>b</body></html>', '<p>a</p><p>b</p>'],
  ['<ul><li>a<ul><li>b</ul><li>c</ul>', '<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>'],
  [
    '<table><tr><td>a</div><td>b<tr><td colspan=2>c</table>d',
    '<table><tr><td>a</td><td>b</td></tr><tr><td colspan="2">c</td></tr></table>d',
  ],
  ['<o:p>Caf&eacute; &#8364;5 &#x1f600; &#150; &nope;</o:p>', '<div>Café €5 😀 – &amp;nope;</div>'],
  ['<b>a<i>b</b>c</i>', '<b>a<i>b</i></b>c'],
])('%s is drawn as %s', (html, safe) => {
  expect(sanitizeHtml(html)).toBe(safe);
  expect(sanitizeHtml(safe)).toBe(safe);
});

test.each([
  ['tags that never end', '<a "'.repeat(50_000)],
  ['style elements that never end', '<style>'.repeat(30_000)],
  ['comments that never end', '<!--'.repeat(50_000)],
  ['nested elements', '<div>'.repeat(40_000)],
  ['nested paragraphs', '<b><p>'.repeat(30_000)],
  ['dashes', 'a-'.repeat(100_000)],
])('200 KB of %s are read at once', (_, hostile) => {
  const start = process.cpuUsage();
  cleanHtml(hostile);
  html2text(hostile);
  containsUrl(hostile, hostile);
  expect(JSON.stringify(safeHtml(hostile)).length).toBeLessThan(10_000_000);
  expect(process.cpuUsage(start).user).toBeLessThan(1_000_000); // microseconds of work, however busy the machine is
});

test('as much markup as a message can carry is cleaned in a moment, and no word is lost', () => {
  const start = process.cpuUsage();
  const safe = sanitizeHtml('<p>a<div>'.repeat(850_000));
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
  expect(html2text(safe)).toBe('a'.repeat(850_000));
});
