import { expect, test } from 'vitest';
import { readDialLink } from '../foundation/dialLink';
import { type LinkEvent, readLink } from './linkRules';

test.each([
  ['tel:+41 (44) 123-45-67', { scheme: 'tel', target: '+41441234567' }],
  ['  TEL:%2b41441234567;ext=3', { scheme: 'tel', target: '+41441234567' }],
  ['sip://carol@alpha.test;transport=tls?subject=hello', { scheme: 'sip', target: 'carol@alpha.test' }],
  ['SIPS:carol%40alpha.test', { scheme: 'sips', target: 'carol@alpha.test' }],
  ['callto:100%', { scheme: 'callto', target: '100%' }],
  ['callto:%20%20', { scheme: 'callto', target: '' }],
  ['telegram:carol', null],
  ['https://alpha.test/call/carol', null],
])('%s dials %o', (link, dialled) => {
  expect(readDialLink(link)).toEqual(dialled);
});

const domains = {
  defaultDomain: 'alpha.test',
  defaultConferenceDomain: 'conference.alpha.test',
  publicUrl: 'http://10.0.0.2:8080/',
};
const room = 'tea@conference.alpha.test';

test.each<[string, LinkEvent | null]>([
  [
    'nuvra://call/incoming/42/bob@alpha.test//Bob/video',
    { kind: 'call in', callUUID: '42', target: 'bob@alpha.test', name: 'Bob', media: 'video' },
  ],
  [
    'nuvra://call/incoming/42/bob@alpha.test',
    { kind: 'call in', callUUID: '42', target: 'bob@alpha.test', name: '', media: 'audio' },
  ],
  ['nuvra://call/outgoing/42/bob@alpha.test/Bob', { kind: 'call offered', address: 'bob@alpha.test' }],
  ['nuvra://call/cancel/42', { kind: 'call cancelled', callUUID: '42' }],
  [`nuvra://call/cancel/42/${room}`, { kind: 'call cancelled', callUUID: '42' }],
  [`nuvra://call/outgoing/42/${room}`, { kind: 'conference offered', room, domain: null }],
  [
    `nuvra://conference/incoming/42/bob@alpha.test/${room}/Bob`,
    { kind: 'conference in', callUUID: '42', room, target: 'bob@alpha.test', name: 'Bob', media: 'audio' },
  ],
  ['nuvra://beta.test/conference/tea', { kind: 'conference offered', room: 'tea', domain: 'beta.test' }],
  ['nuvra://message/incoming/bob@alpha.test', { kind: 'message', address: 'bob@alpha.test' }],
  ['nuvra://request/meeting/bob@alpha.test', { kind: 'request', address: 'bob@alpha.test', meeting: true }],
  ['nuvra://request/location/bob@alpha.test', { kind: 'request', address: 'bob@alpha.test', meeting: false }],
  ['nuvra://wakeup', { kind: 'nothing to do' }],
  ['com.dorvane.nuvra://share', { kind: 'nothing to do' }],
  ['nuvra://boom', { kind: 'unknown', name: 'boom' }],
  ['http://10.0.0.2:8080/conference/tea', { kind: 'conference offered', room, domain: null }],
  ['https://web.test/call/bob', { kind: 'call offered', address: 'bob@alpha.test' }],
  ['https://web.test/call/bob@beta.test', { kind: 'call offered', address: 'bob@beta.test' }],
  ['https://web.test/call/bob%40beta.test?from=mail#top', { kind: 'call offered', address: 'bob@beta.test' }],
  ['https://web.test/conference/tea', { kind: 'conference offered', room, domain: null }],
  ['https://web.test/call', null],
])('%s', (link, event) => {
  expect(readLink(link, domains)).toEqual(event);
});
