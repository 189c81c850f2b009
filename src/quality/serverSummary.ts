import { isRecord, listOf } from '../foundation/outsideInput';
type Fields = Record<string, unknown>;
type Plain = string | number;

/** What the server tells of one call. It comes from outside: only plain values of known fields are taken over. */
export interface QosServerSummary {
  media_types: string[];
  evaluation?: string;
  evaluation_text?: string;
  media_ok?: boolean;
  duration_s?: Plain;
  ended_at?: Plain;
  nuvra_session_id?: string;
  user_agents: { local?: string; remote?: string };
  legs: { webrtc?: Record<string, Plain>; sip?: SipLeg };
  loss_analysis: LossAnalysis | null;
}

interface SipLeg {
  fields: Record<string, Plain>;
  streams: Record<string, Plain>[];
}

export interface Hop {
  hop?: Plain;
  sent?: Plain;
  received?: Plain;
  lost?: Plain;
}

export interface LossAnalysis {
  findings: string[];
  inbound: Hop[];
  outbound: Hop[];
  confidence: string;
}

const isPlain = (value: unknown): value is Plain =>
  typeof value === 'string' || (typeof value === 'number' && Number.isFinite(value));
export const plainOf = (value: unknown): Record<string, Plain> =>
  Object.fromEntries(
    Object.entries(isRecord(value) ? value : {}).filter((entry): entry is [string, Plain] => isPlain(entry[1])),
  );
const textsOf = (value: unknown): string[] => listOf(value).filter((one): one is string => typeof one === 'string');

/** Numbers as well: all of it is only shown. */
export const textsIn = (fields: Fields, ...names: string[]): Record<string, string> =>
  Object.fromEntries(names.filter((name) => isPlain(fields[name])).map((name) => [name, String(fields[name])]));

export function readServerSummary(given: unknown): QosServerSummary {
  const summary = isRecord(given) ? given : {};
  const legs = isRecord(summary['legs']) ? summary['legs'] : {};
  const sip = isRecord(legs['sip']) && {
    fields: plainOf(legs['sip']),
    streams: listOf(legs['sip']['streams']).map(plainOf),
  };
  const webrtc = plainOf(legs['webrtc']);
  return {
    ...plainOf({ duration_s: summary['duration_s'], ended_at: summary['ended_at'] }),
    ...textsIn(summary, 'evaluation', 'evaluation_text', 'nuvra_session_id'),
    ...(typeof summary['media_ok'] === 'boolean' && { media_ok: summary['media_ok'] }),
    media_types: textsOf(summary['media_types']),
    user_agents: plainOf(summary['user_agents']) as { local?: string; remote?: string },
    legs: { ...(Object.keys(webrtc).length > 0 && { webrtc }), ...(sip && { sip }) },
    loss_analysis: lossesOf(summary['loss_analysis']),
  };
}

function lossesOf(given: unknown): LossAnalysis | null {
  if (!isRecord(given) || given['probe'] || !(given['findings'] || given['hops'])) return null;
  const hops = isRecord(given['hops']) ? given['hops'] : {};
  return {
    findings: textsOf(given['findings']),
    inbound: listOf(hops['inbound']).map(plainOf),
    outbound: listOf(hops['outbound']).map(plainOf),
    confidence: typeof given['confidence'] === 'string' ? given['confidence'] : '',
  };
}

/** Between two phones media pass the server by, and it claims nothing. */
export const hasServerData = (summary: QosServerSummary | null | undefined): summary is QosServerSummary =>
  !!summary && (!!summary.evaluation || Object.keys(summary.legs).length > 0);
