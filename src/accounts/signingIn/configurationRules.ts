import { type Given, isRecord, listOf, recordOf, textOf, type Unread } from '../../foundation/outsideInput';
import type { AccountsState } from '../state';
import type { ConferenceSettings, PstnRules, ServerConfiguration, TestNumber } from './serverConfiguration';

type UnreadConfiguration = Unread<ServerConfiguration>;

/** Without all of these there is nobody to talk to. */
export function findMissingField(given: UnreadConfiguration): string | null {
  if (!textOf(given.wsServer)) return 'wsServer';
  if (!textOf(given.defaultDomain)) return 'defaultDomain';
  return Array.isArray(given.iceServers) ? null : 'iceServers';
}

type Kept = Pick<AccountsState, 'conferenceSettings' | 'defaultConferenceDomain' | 'pstnRules'>;

/** What a complete configuration makes of the state. Only the fields given as `present` outlive a file without them. */
export function configuredState(given: UnreadConfiguration, present: Kept): Partial<AccountsState> {
  const wsUrl = String(given.wsServer);
  const defaultDomain = String(given.defaultDomain);
  const nuvraDomain = textOf(given.nuvraDomain) ?? '';
  const gateway = wsUrl.replace(/^wss:/, 'https:').replace(/\/ws$/, '');
  const pstn = recordOf(given.pstn);
  return {
    wsUrl,
    defaultDomain,
    nuvraDomain,
    iceServers: given.iceServers as RTCIceServer[],
    configurationUrl: textOf(given.configurationUrl) ?? '',
    publicUrl: textOf(given.publicUrl) ?? `https://${nuvraDomain || defaultDomain}`,
    fileSharingUrl: `${gateway}/filesharing`,
    fileTransferUrl: `${gateway}/filetransfer`,
    enrollmentUrl: textOf(given.enrollmentUrl),
    serverSettingsUrl: textOf(given.serverSettingsUrl) ?? '',
    passwordRecoveryUrl: textOf(given.passwordRecoveryUrl),
    deleteAccountUrl: textOf(given.deleteAccountUrl),
    traceURL: textOf(given.traceURL) ?? '',
    qosServerUrl: textOf(given.qosServerUrl) ?? '',
    callHistoryUrl: given.useServerCallHistory === false ? null : textOf(given.serverCallHistoryUrl),
    testNumbers: listOf(given.testNumbers).filter(isTestNumber),
    addressBookServer: isSwitchedOn(given.addressBookServer),
    temporaryCallLinks: isSwitchedOn(given.temporaryCallLinks),
    defaultConferenceDomain: textOf(given.defaultConferenceDomain) ?? present.defaultConferenceDomain,
    pstnAccessUrl: textOf(pstn['webUrl']),
    pstnRules: isRecord(pstn['rules']) ? readPstnRules(pstn['rules']) : present.pstnRules,
    pstnPaymentAccounts: listOf(pstn['payment_accounts']).filter(isRecord),
    conferenceSettings: readConferenceSettings(given) ?? present.conferenceSettings,
  };
}

const isSwitchedOn = (value: unknown): boolean =>
  value === true || value === 1 || (typeof value === 'string' && ['1', 'true'].includes(value.trim().toLowerCase()));

const isTestNumber = (value: unknown): value is TestNumber => isRecord(value) && textOf(value['uri']) !== null;

/** An empty text is a rule too: the "+" just goes. */
const readPstnRules = (rules: Given): PstnRules =>
  Object.fromEntries(
    ['replacePlus', 'replaceLeadingZero'].flatMap((name) =>
      typeof rules[name] === 'string' ? [[name, rules[name]]] : [],
    ),
  );

function readConferenceSettings({ conference, conferenceVideoCodec }: UnreadConfiguration): ConferenceSettings | null {
  if (isRecord(conference)) {
    const { codec, pstnBridge, sipBridge } = conference;
    return { codec: textOf(codec), pstnBridge: textOf(pstnBridge), sipBridge: textOf(sipBridge) };
  }
  const codec = textOf(conferenceVideoCodec);
  return codec ? { codec, pstnBridge: null, sipBridge: null } : null;
}

/** Lines for the log, which may go to support: credentials stay out. */
export function configurationChanges(before: Given | null, now: Given): unknown[][] {
  if (!before) return [['initial fetch,', Object.keys(now).length, 'keys']];
  const [old, fresh] = [Object.keys(before), Object.keys(now)];
  return [
    ...fresh.filter((key) => !(key in before)).map((key) => ['added', key, '=', withoutCredentials(now[key])]),
    ...old.filter((key) => !(key in now)).map((key) => ['removed', key]),
    ...old
      .filter((key) => key in now && JSON.stringify(before[key]) !== JSON.stringify(now[key]))
      .map((key) => ['changed', `${key}:`, withoutCredentials(before[key]), '->', withoutCredentials(now[key])]),
  ];
}

const withoutCredentials = (value: unknown): string =>
  JSON.stringify(value, (name, inner: unknown) => (name === 'credential' ? '***' : inner));
