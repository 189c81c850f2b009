import { expect, test } from 'vitest';
import { findRemoteUserAgent } from './remoteUserAgent';

const session = (name: string): string => `v=0\r\no=- 1 1 IN IP4 0.0.0.0\r\ns=${name}\r\nt=0 0\r\n`;

test.each([
  ['its header, however that is written', 'x-nuvra-user-agent', 'Phone 2', 'Desk', 'Phone 2'],
  ['the name of its session, when the header is blank', 'X-Nuvra-User-Agent', ' ', 'Desk', 'Desk'],
  ['nothing, when a server in between has named the session', 'X-Other', 'x', 'Janus 1.2', null],
  ['nothing, when the name stands for none', 'X-Other', 'x', '-', null],
])("the other side's program is known by %s", (_, name, value, sessionName, found) => {
  expect(findRemoteUserAgent({ headers: [{ name, value }], descriptions: [null, session(sessionName)] })).toBe(found);
});
