import { stripTrunkZeroAfterCountryCode } from '../foundation/addresses';
import { domainOf } from '../foundation/addressParts';
import { readDialLink } from '../foundation/dialLink';
import { decoded } from '../foundation/links';
import { timestampedLog } from '../foundation/log';
import type { CallScreenEvents } from '../platform/callScreen';
import { phone } from '../platform/phone';
import { type CallEvent, type LinkEvent, readLink } from './linkRules';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';
import { isCallRoute, type RouteChangeReason } from './routes';

const REQUEST_LINK = '[request] deep-link (request scheme)';

/** Links that other apps, notifications and the call screen hand to the app. */
export const deepLinks = operations({
  eventFromUrl(link: string): void {
    try {
      const url = decoded(link, decodeURI);
      if (this.dialFromExternalUrl(url)) return;
      const { accountId, defaultConferenceDomain, defaultDomain, publicUrl } = this.state;
      const domains = { defaultConferenceDomain, defaultDomain: domainOf(accountId) || defaultDomain, publicUrl };
      const event = readLink(url, domains);
      if (event) followLink(this, event, url);
    } catch (error) {
      timestampedLog('[app] Error parsing URL', link, ':', error);
    }
  },

  updateLinkingURL({ url }: { url: string }): void {
    if (this._earlyLinks) this._earlyLinks.push(url);
    else this.eventFromUrl(url);
  },

  /** Dialled on the phone itself while the app was not in front, or closed. */
  _dialledOutside(call: CallScreenEvents['startCallInBackground']): void {
    if (this._earlyLinks) this._earlyLinks.push(call);
    else this.startCallFromCallKeeper(call);
  },

  /** More may come meanwhile, and wait for their turn. */
  async _followEarlyLinks(): Promise<void> {
    for (const early of this._earlyLinks ?? []) {
      const isLink = typeof early === 'string';
      // Whom a number or a link means depends on who is signed in. The app's own name people in full, and a call can't wait.
      if (!isLink || !early.startsWith('nuvra:')) await this._accountsRead;
      if (isLink) this.app.nuvra.eventFromUrl(early);
      else this.app.nuvra.startCallFromCallKeeper(early);
    }
    this._earlyLinks = null;
  },

  /** True when it was a dial link, also an empty one. Nobody is called: the user sees the address and decides. */
  dialFromExternalUrl(link: string): boolean {
    const dial = readDialLink(link);
    if (!dial) return false;
    if (!dial.target) {
      timestampedLog('[dial-link] ignoring empty', dial.scheme, 'URL:', link);
      return true;
    }
    const rules = this.getEffectivePstnRules();
    const loaded = Boolean(this.state.accountSetting['pstn']);
    timestampedLog('[dial-link] [pstn] rules at prefill:', rules, `accountSettingsLoaded=${loaded}`);
    const target = stripTrunkZeroAfterCountryCode(dial.target, rules);
    if (target !== dial.target)
      timestampedLog('[dial-link] [pstn] trunk 0 after country code dropped:', dial.target, '->', target);
    timestampedLog('[dial-link] external', dial.scheme, 'link:', link, '-> prefilling target', target);
    this.prefillDialTarget(target, dial.target, 'dial_link');
    return true;
  },

  /** Puts an address into the home screen's dial field. During a call, or before signing in, it waits there. */
  prefillDialTarget(target: string, raw: string = target, reason: RouteChangeReason = 'dial_link'): void {
    this.backToForeground();
    const signsIn = this.currentRoute === '/login' && !this.state.accountId;
    if (!this.activeCall && !isCallRoute(this.currentRoute) && !signsIn) this.changeRoute('/ready', reason);
    // After the route: arriving at home with an open chat empties the dial field.
    this.setState({ externalDialUri: { uri: target, raw, id: phone.crypto.uuid() } });
    // Whom the user is about to call must stay the same: their call would be let in.
    if (!this.callOnScreen) this.setState({ targetUri: target });
  },

  /** Only the dial target that was taken: another link may have brought a new one meanwhile. */
  clearExternalDialUri(id: string): void {
    this.setState(({ externalDialUri }) => (externalDialUri?.id === id ? { externalDialUri: null } : null));
  },
});

function hasOpenRequest(root: Nuvra, address: string): boolean {
  const { locationRequestModal, meetingRequestModal } = root.state;
  const engine = root._locationEngine;
  return (
    [locationRequestModal, meetingRequestModal].some(({ fromUri, show }) => show && fromUri === address) ||
    Boolean(engine.pendingLocationRequests.has(address) || engine.pendingMeetingRequests.has(address))
  );
}

function presentRequests(root: Nuvra, address: string): void {
  root._locationEngine.areDialogsResting = false; // whoever taps on a notice wants to read what it is about
  root._presentLocationRequestModalForUri(address);
  root._presentMeetingRequestForUri(address);
}

function followLink(root: Nuvra, event: LinkEvent, link: string): void {
  if (event.kind !== 'message') root.setState({ chatOpenLoading: false, chatOpenUri: null });
  switch (event.kind) {
    case 'nothing to do':
      return;
    case 'message':
      return followMessageLink(root, event.address);
    case 'request':
      return followRequestLink(root, event.address, event.meeting);
    case 'call cancelled':
      root.cancelIncomingCall(event.callUUID);
      return;
    case 'unknown':
      return timestampedLog('[app] Error: Invalid external URL event', event.name);
    default:
      // Until it ends. What is only offered would never say so.
      if (event.kind === 'call in' || event.kind === 'conference in') root.startedByPush = true;
      if (event.kind !== 'call in') root.backToForeground();
      timestampedLog(`${event.kind.startsWith('call') ? '' : 'Conference '}[call] from external URL:`, link);
      followCallLink(root, event);
  }
}

function followCallLink(root: Nuvra, event: CallEvent): void {
  switch (event.kind) {
    case 'call offered':
      return root.prefillDialTarget(event.address);
    case 'call in':
      timestampedLog('Incoming', event.media, '[call] from', event.target);
      void root.incomingCallFromPush(event.callUUID, event.target, event.name, event.media);
      return;
    case 'conference in': {
      timestampedLog('Incoming conference [call] from', event.target);
      const media = { audio: true, video: event.media === 'video' };
      root.incomingConference(event.callUUID, event.room, event.target, event.name, media, 'url');
      root._startedForNothing(event.callUUID);
      return;
    }
    case 'conference offered': {
      const elsewhere = event.domain && event.domain !== root.state.nuvraDomain;
      const room = elsewhere ? `${event.room}@${event.domain}` : event.room;
      root.setState({ remoteConferenceRoom: room, remoteConferenceDomain: event.domain });
      root.showConferenceModal();
    }
  }
}

/** A tapped notification of a message: the chat opens, unless its sender waits for an answer to a request. */
function followMessageLink(root: Nuvra, address: string): void {
  if (hasOpenRequest(root, address)) {
    timestampedLog('[request] deep-link tap for', address, '— request in flight, showing modal instead of navigating');
    presentRequests(root, address);
    return;
  }
  root._armChatOpenSpinner(address);
  root._openChatAtOnce(address);
}

/** A tapped notification of a request. The invitation itself may still be on its way. */
function followRequestLink(root: Nuvra, address: string, meeting: boolean): void {
  if (meeting || root._locationEngine.pendingMeetingRequests.has(address)) {
    timestampedLog(`${REQUEST_LINK} for`, address, '— meeting payload: navigating to chat + modal');
    root._navigateToChatForMeetingTap(address);
  } else {
    timestampedLog(`${REQUEST_LINK} for`, address, '— showing modal (meeting nav latched if invite arrives)');
    root._meetingTapNavigateUri = address;
    root._meetingTapNavigateTs = Date.now();
  }
  presentRequests(root, address);
}
