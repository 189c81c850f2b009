import { isConferenceUri } from '../foundation/addresses';
import { decoded, parseNuvraConferenceUrl } from '../foundation/links';

export type Media = 'audio' | 'video';

/** A call or a conference that a link starts or announces. */
export type CallEvent =
  | { kind: 'call out'; callUUID: string; target: string }
  | { kind: 'call in'; callUUID: string; target: string; name: string; media: Media }
  | { kind: 'conference out'; callUUID: string; room: string; target: string }
  | { kind: 'conference in'; callUUID: string; room: string; target: string; name: string; media: Media }
  /** The user decides whether to join. */
  | { kind: 'conference offered'; room: string; domain: string | null; target: string };

/** What a link asks for. Everything in it comes from outside. */
export type LinkEvent =
  | CallEvent
  | { kind: 'call cancelled'; callUUID: string; target: string }
  | { kind: 'message'; address: string }
  | { kind: 'request'; address: string; meeting: boolean }
  /** It only brings the app to life, or its content comes by another road. */
  | { kind: 'nothing to do' }
  | { kind: 'unknown'; name: string };

export interface LinkDomains {
  defaultDomain: string;
  defaultConferenceDomain: string;
}

const APP_SCHEME = 'nuvra://';
const SHARED_CONTENT = 'com.dorvane.nuvra:';

/** Null for a web link that names nobody. `newId` names the call that a web link starts. */
export function readLink(link: string, domains: LinkDomains, newId: () => string): LinkEvent | null {
  if (link.startsWith(SHARED_CONTENT)) return { kind: 'nothing to do' };
  if (link.startsWith(APP_SCHEME)) return readAppLink(link, domains);
  if (link.startsWith('https://')) return readWebLink(link, domains, newId);
  return { kind: 'unknown', name: '' };
}

function readAppLink(link: string, { defaultConferenceDomain }: LinkDomains): LinkEvent {
  const offered = parseNuvraConferenceUrl(link);
  if (offered)
    return { kind: 'conference offered', room: offered.conferenceRoom, domain: offered.nuvraDomain, target: '' };
  const [event = '', direction = '', id = '', target = '', room = '', name = '', mediaName = ''] = link
    .slice(APP_SCHEME.length)
    .split('/');
  if (event === 'wakeup') return { kind: 'nothing to do' };
  if (event === 'message') return { kind: 'message', address: id };
  if (event === 'request') return { kind: 'request', address: id, meeting: direction === 'meeting' };
  if (event !== 'call' && event !== 'conference') return { kind: 'unknown', name: event };
  if (direction === 'cancel') return { kind: 'call cancelled', callUUID: id, target };
  const media: Media = mediaName === 'video' ? 'video' : 'audio';
  const toRoom = isConferenceUri(target, defaultConferenceDomain);
  if (event === 'conference' || toRoom) {
    const conference = { callUUID: id, room: toRoom ? target : room, target };
    if (direction === 'outgoing' && conference.room) return { kind: 'conference out', ...conference };
    if (direction === 'incoming' && target) return { kind: 'conference in', ...conference, name, media };
    return { kind: 'conference offered', room: conference.room, domain: null, target };
  }
  if (direction === 'outgoing') return { kind: 'call out', callUUID: id.toLowerCase(), target };
  if (direction === 'incoming') return { kind: 'call in', callUUID: id, target, name, media };
  return { kind: 'unknown', name: `${event}/${direction}` };
}

/** A user's call page or a conference room on the web. */
function readWebLink(link: string, domains: LinkDomains, newId: () => string): LinkEvent | null {
  const [, , , event, person] = link.split(/[?#]/, 1)[0]!.split('/');
  if (!event || !person) return null;
  const name = decoded(person); // whoever passed the link on may have written its "@" as "%40"
  if (event !== 'call' && event !== 'conference') return { kind: 'unknown', name: event };
  const domain = event === 'call' ? domains.defaultDomain : domains.defaultConferenceDomain;
  const target = name.includes('@') ? name : `${name}@${domain}`;
  return event === 'call'
    ? { kind: 'call out', callUUID: newId(), target }
    : { kind: 'conference out', callUUID: newId(), room: target, target };
}

/** A call that the user placed on the phone's own call screen comes to the app as a link. */
export const linkToCall = ({ callUUID, handle, name }: Record<string, unknown>): string =>
  encodeURI(`${APP_SCHEME}call/outgoing/${String(callUUID)}/${String(handle)}/${String(name)}`);
