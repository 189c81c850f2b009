import { expect, test } from 'vitest';
import { configurationChanges, configuredState, findMissingField } from './configurationRules';

const required = { wsServer: 'wss://alpha.test/gateway/ws', defaultDomain: 'alpha.test', iceServers: [] };
const present = {
  conferenceSettings: { codec: 'VP9', pstnBridge: null, sipBridge: 'bridge.alpha.test' },
  defaultConferenceDomain: 'conference.alpha.test',
  pstnRules: { replacePlus: '00' },
};
const configured = (fields: Record<string, unknown>): ReturnType<typeof configuredState> =>
  configuredState({ ...required, ...fields }, present);

test.each([
  [{ wsServer: '' }, 'wsServer'],
  [{ defaultDomain: undefined }, 'defaultDomain'],
  [{ iceServers: null }, 'iceServers'],
  [{}, null],
])('with %o, the missing field is %s', (fields, missing) => {
  expect(findMissingField({ ...required, ...fields })).toBe(missing);
});

test.each([
  ['wss://alpha.test:8443/gateway/ws', 'https://alpha.test:8443/gateway/filetransfer'],
  ['wss://alpha.test/wsx', 'https://alpha.test/wsx/filetransfer'],
  ['ws://localhost:5190/ws', 'ws://localhost:5190/filetransfer'],
])('files for %s go to %s', (wsServer, url) => expect(configured({ wsServer }).fileTransferUrl).toBe(url));

test.each([
  [true, true],
  [1, true],
  [' True ', true],
  ['yes', false],
  [2, false],
  [undefined, false],
])('an address book server given as %o counts as %s', (addressBookServer, isOn) => {
  expect(configured({ addressBookServer }).addressBookServer).toBe(isOn);
});

test('a file that says little leaves dialling and conferences as they were, and the rest empty', () => {
  expect(configured({ nuvraDomain: 'alpha.example', pstn: { webUrl: 7 } })).toMatchObject({
    ...present,
    publicUrl: 'https://alpha.example',
    enrollmentUrl: null,
    serverSettingsUrl: '',
    testNumbers: [],
    pstnAccessUrl: null,
    pstnPaymentAccounts: [],
  });
});

test('values of the wrong kind count as missing', () => {
  const odd = configured({
    useServerCallHistory: 'no',
    serverCallHistoryUrl: 'https://alpha.test/history',
    testNumbers: [{ uri: 'echo@alpha.test', name: 'Echo' }, null, { name: 'nobody' }],
    conference: { codec: 8, sipBridge: 'sip.alpha.test' },
    conferenceVideoCodec: 'VP9',
    pstn: { rules: { replacePlus: '', replaceLeadingZero: 31 }, payment_accounts: [{ iban: 'X' }, null, []] },
  });
  expect(odd).toMatchObject({
    callHistoryUrl: 'https://alpha.test/history',
    testNumbers: [{ uri: 'echo@alpha.test', name: 'Echo' }],
    conferenceSettings: { codec: null, pstnBridge: null, sipBridge: 'sip.alpha.test' },
    pstnRules: { replacePlus: '' },
    pstnPaymentAccounts: [{ iban: 'X' }],
  });
});

test('the log tells what changed, but no credentials', () => {
  const turn = (credential: string): object[] => [{ urls: 'turn:alpha.test', username: 'u', credential }];
  const before = { wsServer: 'a', traceURL: 't', iceServers: turn('secret-1') };
  const log = configurationChanges(before, { wsServer: 'b', publicUrl: 'p', iceServers: turn('secret-2') });
  expect(log.map((line) => line.slice(0, 2))).toEqual([
    ['added', 'publicUrl'],
    ['removed', 'traceURL'],
    ['changed', 'wsServer:'],
    ['changed', 'iceServers:'],
  ]);
  expect(JSON.stringify(log)).not.toContain('secret');
});
