import { expect, test } from 'vitest';
import { describeServer, domainFromCode, serversToChoose } from './serverChoice';

test.each([
  ['beta.test', 'beta.test'],
  ['https://beta.test/nuvra?x=1', 'beta.test'],
  ['https://beta test', 'beta test'],
  ['beta.test:443', 'beta.test:443'],
])('the code "%s" names the server "%s"', (text, domain) => {
  expect(domainFromCode(text)).toBe(domain);
});

test('the chosen server comes first', () => {
  expect(serversToChoose(['a.test', 'b.test', 'c.test'], 'b.test')).toEqual(['b.test', 'a.test', 'c.test']);
  expect(serversToChoose(['a.test'], 'new.test')).toEqual(['a.test']);
});

test.each([
  ['ready', true, 'old news', 'Discovering...'],
  ['ready', false, 'old news', 'Server is ready'],
  ['connecting', true, 'No DNS TXT record', 'No DNS TXT record'],
  ['connecting', true, '', 'Discovering...'],
  ['connecting', false, '', 'Server is connecting'],
] as const)(
  'a server that is %s, discovering %s, saying "%s"',
  (connectionState, isDiscovering, discoveryStatus, line) => {
    expect(describeServer({ connectionState, isDiscovering, discoveryStatus })).toBe(line);
  },
);
