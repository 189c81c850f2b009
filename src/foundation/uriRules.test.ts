import { expect, test, vi } from 'vitest';
import * as uriRules from './uriRules';

const account = {
  defaultDomain: 'alpha.test',
  defaultConferenceDomain: 'video.alpha.test',
  pstnRules: { replacePlus: '00', replaceLeadingZero: '+31' } as uriRules.PstnRules | null,
};
const rules = uriRules.create(account);

test.each([
  ['+31201234567@alpha.test', true],
  ['0 (20) 123-45_67', true],
  ['tel:+31.20.123;phone-context=x', true],
  ['tel:%2B31201234567', true],
  ['01', true],
  ['+', false],
  ['20123', false],
  ['0201234567@VIDEO.alpha.test', false],
  ['alice@alpha.test', false],
])('%s is a telephone number: %s', (address, expected) => expect(rules.isPhoneNumber(address)).toBe(expected));

test.each([
  ['a national number', '0201234567@alpha.test', '+31201234567'],
  ['a user name of digits elsewhere', '0201234567@anywhere.test', '0201234567@anywhere.test'],
  ['an international prefix', '0031 20 123 45 67', '+31201234567'],
  ['a trunk zero after the country code', '+31 (0)20-123 45 67', '+31201234567'],
  ['a trunk zero after prefix and code', '00310201234567', '+31201234567'],
  ['somebody abroad', '0049301234567', '+49301234567'],
  ['a number too short for any country', '0112', '0112'],
  ['a person', ' Alice@Alpha.test ', 'alice@alpha.test'],
  ['a conference room with a number', '0201234567@video.alpha.test', '0201234567@video.alpha.test'],
  ['nothing', '  ', ''],
])('%s has one form on the server', (_, address, canonical) => expect(rules.canonicalPstn(address)).toBe(canonical));

test.each<[uriRules.PstnRules | null, string, string]>([
  [{ replaceLeadingZero: '+39' }, '+390612345678', '+390612345678'],
  [{ replaceLeadingZero: '0049' }, '0301234567', '+49301234567'],
  [{ replacePlus: '011', replaceLeadingZero: '+1' }, '011442071234567', '+442071234567'],
  [{ replacePlus: '011', replaceLeadingZero: '0111' }, '02125551234', '+12125551234'],
  [{ replacePlus: '', replaceLeadingZero: '' }, '0201234567', '0201234567'],
  [null, '0031201234567', '+31201234567'],
])('with the dialling rules %j, %s becomes %s', (pstnRules, written, canonical) =>
  expect(uriRules.create({ pstnRules }).canonicalPstn(written)).toBe(canonical),
);

test('a change of the dialling rules counts at once, and a failing log loses no number', () => {
  const onPstnCanon = vi.fn<(written: string, canonical: string) => void>();
  const live = { pstnRules: { replaceLeadingZero: '+31' }, onPstnCanon };
  const { canonicalPstn } = uriRules.create(live);
  expect(canonicalPstn('020-1234567')).toBe('+31201234567');
  expect(onPstnCanon.mock.calls).toEqual([['0201234567', '+31201234567']]);
  live.pstnRules = { replaceLeadingZero: '+49' };
  expect(canonicalPstn('0201234567')).toBe('+49201234567');
  expect(canonicalPstn('+49201234567')).toBe('+49201234567');
  expect(onPstnCanon).toHaveBeenCalledTimes(2);
  onPstnCanon.mockImplementation(() => {
    throw new Error('disk full');
  });
  expect(canonicalPstn('0201234567')).toBe('0201234567');
});

test.each([
  ['+3120@alpha.test', ['+3120', '003120', '003120@alpha.test']],
  ['003120', ['003120@alpha.test', '+3120', '+3120@alpha.test']],
  ['020@beta.test', []],
  ['alice@alpha.test', []],
  ['', []],
])('%s may also be stored as %j', (address, variants) => expect(rules.phoneNumberVariants(address)).toEqual(variants));

test.each([
  ['', 'alice@alpha.test', true],
  [' ALICE ', 'alice@alpha.test', true],
  ['alicealpha.test', 'alice@alpha.test', true],
  ['003120', '+3120@alpha.test', true],
  ['003120', '+3120@beta.test', false],
  ['Alice Jones', 'alice@alpha.test', false],
  ['alice', '', false],
])('the name "%s" only repeats %s: %s', (name, address, echo) => expect(rules.nameIsEcho(name, address)).toBe(echo));

test('a real name wins over one that repeats an address, and the server over the phone', () => {
  const addresses = ['alice@alpha.test', '+3120'];
  expect(rules.winningDisplayName('Ally', 'Alice Jones', addresses)).toBe('Alice Jones');
  expect(rules.winningDisplayName('Ally', '003120', addresses)).toBe('Ally');
  expect(rules.winningDisplayName('alice', '+3120', addresses)).toBe('');
  expect(rules.conferenceName('party@conference.beta.test', 'party@conference.beta.test')).toBe('party');
  expect(rules.conferenceName('alice', 'alice@alpha.test')).toBe('alice');
});

test.each([
  [['+3120', 'alice@beta.test', 'Alice@Alpha.test'], 'Alice@Alpha.test'],
  [['+3120', 'alice', 'alice@beta.test'], 'alice@beta.test'],
  [['alice', '', '+3120'], '+3120'],
  [['', 'alice'], 'alice'],
  [[''], null],
])('of %j the best is %s', (addresses, best) => expect(rules.bestUri(addresses)).toBe(best));

test('the server gets a contact with its default address first and each address once', () => {
  const uris = [{ uri: 'Alice@alpha.test' }, { uri: '020 1234567', default: true }, { uri: '+31201234567' }, {}];
  expect(rules.serverUris({ uris })).toEqual(['+31201234567', 'alice@alpha.test']);
  expect(rules.chosenDefaultUri({ uris, default_uri: { uri: 'home@alpha.test' } })).toBe('home@alpha.test');
  expect(rules.chosenDefaultUri({})).toBeNull();
  expect(uriRules.localContactUris({ uri: ' A@b ', uris: ['c@d', '', 'a@B'] })).toEqual(['a@b', 'c@d']);
});

test.each([
  ['alice@192.168.1.7:5060', true],
  ['sip:alice@[fe80::1];transport=tcp', true],
  ['alice@fd12:3456::1', true],
  ['alice@[::ffff:10.0.0.1]', true],
  ['urn:uuid:8C2F0B6E-1111-4222-8333-944455556666', true],
  ['alice@printer.local', true],
  ['alice@172.32.0.1', false],
  ['alice@10.0.0.256', false],
  ['alice@[2001:db8::1]', false],
  ['alice@alpha.test', false],
  ['local', false],
])('%s is on the local network: %s', (address, local) => expect(uriRules.isLanAddress(address)).toBe(local));

test.each([
  ['room@video.alpha.test', true, false],
  ['room@conference.beta.test', true, false],
  ['0room@conference.beta.test', true, true],
  ['room@videoconference.beta.test', true, false],
  ['video.alpha.test', false, false],
])('%s is a conference room: %s, with a wrong number: %s', (address, conference, anomaly) => {
  expect(rules.isConferenceUri(address)).toBe(conference);
  expect(rules.isConferenceAnomaly(address)).toBe(anomaly);
  expect(rules.contactQualifiesForTag({ uri: address }, 'Chat')).toBe(!conference);
});

test.each<[uriRules.ServerGroup, string, string]>([
  [{ id: 'x', name: 'Stars', attributes: { kind: ' Favorites ' } }, 'favorites', 'favorite'],
  [{ id: '_messages', name: 'Inbox' }, 'messages', 'Messages'],
  [{ id: '_blocked' }, 'blocked', 'blocked'],
  [{ id: 'constructor', name: ' old friends', attributes: null }, 'old friends', 'Old friends'],
])('the group %j has the key %s and gives its members the tag %s', (group, key, tag) => {
  expect(uriRules.groupKey(group)).toBe(key);
  expect(uriRules.tagForGroup(group)).toBe(tag);
});

test("a group that is not the user's own choice is recognised", () => {
  expect([' Contact', '[old]', 'contacts'].map(uriRules.isPurgeGroup)).toEqual([true, true, false]);
  expect(uriRules.isForeignGroup({ id: 'x', name: ' DELETED' })).toBe(true);
  expect(uriRules.isForeignGroup(null)).toBe(false);
  expect(['messages', 'calls', 'friends'].map(uriRules.isDeviceLocalName)).toEqual([true, false, false]);
  expect(uriRules.isDeviceLocalGroup('calls', { attributes: { kind: 'calls' } })).toBe(false);
  expect(uriRules.generateServerId()).toMatch(/^id\d{14,}$/);
});
