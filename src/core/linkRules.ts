import { isConferenceUri } from '../foundation/addresses';
import { givenName } from '../foundation/givenName';
import { decoded, parseNuvraConferenceUrl } from '../foundation/links';

export type Media = 'audio' | 'video';

/** A call or a conference that a link announces or offers. None is begun by a link: any page can open one. */
export type CallEvent =
  /** The user decides whether to call. */
  | { kind: 'call offered'; address: string }
  | { kind: 'call in'; callUUID: string; target: string; name: string; media: Media }
  | { kind: 'conference in'; callUUID: string; room: string; target: string; name: string; media: Media }
  /** The user decides whether to join. */
  | { kind: 'conference offered'; room: string; domain: string | null };

/** What a link asks for. Everything in it comes from outside. */
export type LinkEvent =
  | CallEvent
  | { kind: 'call cancelled'; callUUID: string }
  | { kind: 'message'; address: string }
  | { kind: 'request'; address: string; meeting: boolean }
  /** It only brings the app to life, or its content comes by another road. */
  | { kind: 'nothing to do' }
  | { kind: 'unknown'; name: string };

export interface LinkDomains {
  defaultDomain: string;
  defaultConferenceDomain: string;
  /** Of the account's own server, which may do without "https:". */
  publicUrl: string;
}

const APP_SCHEME = 'nuvra://';
const SHARED_CONTENT = 'com.dorvane.nuvra:';

/** Null for a web link that names nobody. */
export function readLink(link: string, domains: LinkDomains): LinkEvent | null {
  const ownPages = `${domains.publicUrl.replace(/\/+$/, '')}/`;
  if (link.startsWith(SHARED_CONTENT)) return { kind: 'nothing to do' };
  if (link.startsWith(APP_SCHEME)) return readAppLink(link, domains);
  if (link.startsWith('https://') || link.startsWith(ownPages)) return readWebLink(link, domains);
  return { kind: 'unknown', name: '' };
}

function readAppLink(link: string, { defaultConferenceDomain }: LinkDomains): LinkEvent {
  const offered = parseNuvraConferenceUrl(link);
  if (offered) return { kind: 'conference offered', room: offered.conferenceRoom, domain: offered.nuvraDomain };
  const [event = '', direction = '', id = '', target = '', room = '', given = '', mediaName = ''] = link
    .slice(APP_SCHEME.length)
    .split('/');
  if (event === 'wakeup') return { kind: 'nothing to do' };
  if (event === 'message') return { kind: 'message', address: id };
  if (event === 'request') return { kind: 'request', address: id, meeting: direction === 'meeting' };
  if (event !== 'call' && event !== 'conference') return { kind: 'unknown', name: event };
  if (direction === 'cancel') return { kind: 'call cancelled', callUUID: id };
  const media: Media = mediaName === 'video' ? 'video' : 'audio';
  const name = givenName(given);
  const toRoom = isConferenceUri(target, defaultConferenceDomain);
  if (event === 'conference' || toRoom) {
    const meant = toRoom ? target : room;
    if (direction === 'incoming' && target)
      return { kind: 'conference in', callUUID: id, room: meant, target, name, media };
    return { kind: 'conference offered', room: meant, domain: null };
  }
  if (direction === 'outgoing') return { kind: 'call offered', address: target };
  if (direction === 'incoming') return { kind: 'call in', callUUID: id, target, name, media };
  return { kind: 'unknown', name: `${event}/${direction}` };
}

/** A user's call page or a conference room on the web. */
function readWebLink(link: string, domains: LinkDomains): LinkEvent | null {
  const [, , , event, person] = link.split(/[?#]/, 1)[0]!.split('/');
  if (!event || !person) return null;
  const name = decoded(person); // whoever passed the link on may have written its "@" as "%40"
  if (event !== 'call' && event !== 'conference') return { kind: 'unknown', name: event };
  const domain = event === 'call' ? domains.defaultDomain : domains.defaultConferenceDomain;
  const address = name.includes('@') ? name : `${name}@${domain}`;
  return event === 'call'
    ? { kind: 'call offered', address }
    : { kind: 'conference offered', room: address, domain: null };
}
