import type { WirePerson } from '../../src/nuvrartc/wire';
import type { Accounts } from '../accounts/Accounts';
import { Refused, type Requests } from '../connections/requests';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { Disturbances } from '../controls/Disturbances';
import type { CalleeBehaviour } from '../controls/ServerControls';
import type { Pushes } from '../push/Pushes';
import type { Devices } from '../registration/Devices';
import type { Timers } from '../Timers';
import { CallLinks } from '../guests/CallLinks';
import { isGuest, newGuest } from '../guests/guestAddress';
import { Call, type EndedCall, type Offer, offersVideo } from './Call';
import type { End, Headers } from './End';
import { Leg } from './Leg';
import { play } from './playing';

/** So long, a device that was away can ask how its calls have ended. */
const REMEMBERED_MS = 60_000;

type Calling =
  | 'account-call'
  | 'call-answer'
  | 'call-update'
  | 'call-answer-update'
  | 'call-candidates'
  | 'call-send-message'
  | 'call-send-dtmf'
  | 'call-terminate';

interface Rooms {
  accounts: Accounts;
  links: CallLinks;
  devices: Devices;
  switchboard: Switchboard;
  disturbances: Disturbances;
  timers: Timers;
  pushes: Pushes;
  /** Each call comes by here once, when it is over. */
  ended(call: EndedCall): void;
}

/** Calls between two people. Their sound and pictures go directly from phone to phone. */
export class Calls {
  /** Plays a server that lets no extra headers through. */
  stripsHeaders = false;
  /** Plays a server that wants to be taken for the other side: nobody can tell any more who has sent a key. */
  stripsSignatures = false;
  /** By account, device and the device's own id for the call. */
  private readonly legs = new Map<string, Leg>();
  private readonly played = new Map<string, CalleeBehaviour>();
  private readonly digits = new Map<string, string>();
  /** By device: who called while it could not even ring. */
  private readonly missed = new Map<string, WirePerson[]>();

  constructor(private readonly rooms: Rooms) {
    rooms.switchboard.whenGone(({ account, id }) => {
      for (const leg of Array.from(this.legs.values()))
        if (leg.account === account && leg.deviceId === id) leg.call.lose(leg);
    });
  }

  readonly requests: Pick<Requests, Calling> = {
    'account-call': (given, device, afterwards) => {
      const known = this.legs.get(keyOf(device, given.call));
      if (known) return { call_id: known.call.callId }; // the first answer was lost
      // Whoever has no account can't be blocked.
      if (isGuest(device.account) && this.isCalling(device)) throw new Refused('403 One call at a time');
      const { callee, caller, dialled } = this.route(addressOf(given.target, device), device);
      const headers = this.extra(given.headers);
      const offer = { caller, callee, dialled, placedBy: device.account, sdp: given.sdp, headers };
      const call: Call = new Call(offer, this.rooms.timers, (report) => this.ended(call, report));
      call.caller = this.addLeg(call, device, given.call);
      afterwards(() => this.reach(call, device));
      return { call_id: call.callId };
    },
    'call-answer': ({ call, sdp, headers }, device) => {
      const leg = this.find(call, device);
      // What a phone says of itself would tell who has answered.
      const shown = leg.call.hidesCallee ? [] : this.extra(headers);
      if (!leg.call.answer(leg, sdp, shown)) throw new Refused('481 The call is over');
      this.rooms.pushes.decidedAt(leg.call.calleesId, device);
      this.rooms.pushes.stopRinging(leg.call.calleesId);
      return {};
    },
    'call-update': ({ call, sdp }, device) => {
      this.otherSide(call, device).update(sdp);
      return {};
    },
    'call-answer-update': ({ call, sdp }, device) => {
      this.otherSide(call, device).answerUpdate(sdp);
      return {};
    },
    'call-candidates': ({ call, candidates }, device) => {
      const leg = this.find(call, device);
      leg.call.addCandidates(leg, candidates);
      return {};
    },
    'call-send-message': ({ call, ...message }, device) => {
      const leg = this.find(call, device);
      const sender = leg === leg.call.caller ? leg.call.offer.caller : leg.call.calleeFor(personOf(device));
      const other = this.otherSide(call, device);
      const content = this.stripsSignatures ? withoutSignature(message.content) : message.content;
      const { disturbances } = this.rooms;
      const about = { sender: device.account, content_type: message.content_type };
      const deliver = (): void => other.say({ ...message, content, sender });
      disturbances.passMessage('sending', about, () => disturbances.passMessage('delivery', about, deliver));
      return {};
    },
    'call-send-dtmf': ({ call: id, digits }, device) => {
      const leg = this.find(id, device);
      const { caller, callee } = leg.call.offer;
      const taker = leg === leg.call.caller ? callee : caller.uri;
      this.digits.set(taker, this.digitsOf(taker) + digits);
      return {};
    },
    'call-terminate': ({ call }, device) => {
      const leg = this.legs.get(keyOf(device, call));
      if (leg && leg !== leg.call.caller) this.rooms.pushes.decidedAt(leg.call.calleesId, device);
      leg?.call.leave(leg);
      return {};
    },
  };

  setCallee(address: string, behaviour: CalleeBehaviour): void {
    this.played.set(address, behaviour);
  }

  /** Null for those who answer by themselves. */
  behaviourOf(address: string): CalleeBehaviour | null {
    const isEcho = address.startsWith('echo@') && this.rooms.accounts.hasDomain(address);
    return this.played.get(address) ?? (isEcho ? 'echo' : null);
  }

  digitsOf(address: string): string {
    return this.digits.get(address) ?? '';
  }

  /** Those of the device's calls that still go on, or have news for it. */
  known(device: Device, ids: string[]): string[] {
    return ids.filter((id) => this.legs.has(keyOf(device, id)));
  }

  /** A device has registered, and this run of its app holds these calls. */
  returned(device: Device, held: string[]): void {
    for (const leg of Array.from(this.legs.values())) {
      if (leg.account !== device.account || leg.deviceId !== device.id) continue;
      if (leg.call.ringsAt(leg)) leg.call.repeatOffer(leg);
      else if (held.includes(leg.id)) leg.catchUp();
      else if (leg.call.isEnd(leg)) leg.call.leave(leg);
    }
    const open = new Set([...this.legs.values()].map(({ call }) => call));
    for (const call of open) {
      if (call.isRinging && call.offer.callee === device.account) this.ringAt(device, call);
    }
    const key = keyOf(device);
    for (const originator of this.missed.get(key) ?? []) {
      this.rooms.switchboard.tellOne(device, 'missed-call', { originator });
    }
    this.missed.delete(key);
  }

  private isCalling({ account }: Device): boolean {
    return [...this.legs.values()].some((leg) => leg.account === account && leg.call.isEnd(leg));
  }

  /** A link rings at its owner's, under the link's own name. */
  private route(dialled: string, device: Device): Pick<Offer, 'callee' | 'caller' | 'dialled'> {
    if (!CallLinks.isLink(dialled)) return { callee: dialled, caller: personOf(device), dialled };
    const link = this.rooms.links.find(dialled);
    if (!link) return { callee: dialled, caller: personOf(device), dialled };
    this.rooms.links.count(link);
    const uri = isGuest(device.account) ? device.account : newGuest(link.account);
    return { callee: link.account, caller: { uri, display_name: link.name }, dialled };
  }

  private reach(call: Call, from: Device): void {
    const { callee } = call.offer;
    const { accounts, switchboard } = this.rooms;
    const isServed = accounts.hasDomain(callee);
    const behaviour = this.behaviourOf(callee);
    if (behaviour) return play(call, behaviour);
    if (CallLinks.isLink(callee)) return call.giveUp('404 Not Found');
    if (!isServed) return call.giveUp('DNS lookup error');
    if (!accounts.find(callee)) return call.giveUp('404 Not Found');
    const others = switchboard
      .devicesOf(callee)
      .filter(({ account, id }) => id !== from.id || account !== from.account);
    const pushed = this.push(call, from);
    for (const { deviceId, isThere } of pushed)
      if (isThere && !others.some(({ id }) => id === deviceId)) call.waking.add(deviceId);
    for (const device of others) this.ringAt(device, call);
    if (call.hasRung) return;
    if (pushed.length > 0) call.pushSent();
    else call.giveUp('480 Temporarily Unavailable');
  }

  /** Also to connected devices: a phone rings by itself, whatever its app is doing. */
  private push({ calleesId, offer }: Call, from: Device): ReturnType<Pushes['ring']> {
    const { callee, caller, sdp } = offer;
    const ring = {
      event: 'incoming_session',
      'session-id': calleesId,
      'media-type': offersVideo(sdp) ? 'video' : 'audio',
      from_uri: caller.uri,
      from_display_name: caller.display_name,
      to_uri: callee,
      account: callee,
    } as const;
    return this.rooms.pushes.ring(ring, from);
  }

  private ringAt(device: Device, call: Call): void {
    call.waking.delete(device.id);
    const isKnown = this.legs.has(keyOf(device, call.calleesId));
    const isCaller =
      call.caller instanceof Leg && call.caller.deviceId === device.id && call.caller.account === device.account;
    if (!isKnown && !isCaller) call.ring(this.addLeg(call, device, call.calleesId));
  }

  private addLeg(call: Call, device: Device, id: string): Leg {
    const leg = new Leg(call, device.account, device.id, id, this.rooms);
    this.legs.set(keyOf(device, id), leg);
    return leg;
  }

  private find(id: string, device: Device): Leg {
    const leg = this.legs.get(keyOf(device, id));
    if (!leg) throw new Refused('481 No such call');
    return leg;
  }

  private otherSide(id: string, device: Device): End {
    const leg = this.find(id, device);
    const other = leg.call.otherSideOf(leg);
    if (!other) throw new Refused('481 Nobody is there');
    return other;
  }

  private ended(call: Call, report: EndedCall): void {
    this.rooms.ended(report);
    this.rooms.pushes.stopRinging(call.calleesId);
    const { callee, caller } = call.offer;
    if (report.answeredAt === null) {
      for (const id of this.rooms.devices.idsOf(callee)) {
        const device = { account: callee, id };
        const key = keyOf(device);
        const isCaller =
          call.caller instanceof Leg && keyOf({ account: call.caller.account, id: call.caller.deviceId }) === key;
        if (!isCaller && !this.legs.has(keyOf(device, call.calleesId)))
          this.missed.set(key, [...(this.missed.get(key) ?? []), caller]);
      }
    }
    this.rooms.timers.later(REMEMBERED_MS, () => {
      for (const [key, leg] of this.legs) if (leg.call === call) this.legs.delete(key);
    });
  }

  private extra(headers: Headers): Headers {
    return this.stripsHeaders ? [] : headers.filter(({ name }) => /^x-/i.test(name));
  }
}

const keyOf = (device: Pick<Device, 'account' | 'id'>, call = ''): string =>
  JSON.stringify([device.account, device.id, call]);

const personOf = ({ account, displayName }: Device): WirePerson => ({ uri: account, display_name: displayName });

function withoutSignature(content: string): string {
  try {
    const { sig: _, ...others } = JSON.parse(content) as Record<string, unknown>;
    return JSON.stringify(others);
  } catch {
    return content;
  }
}

/** A bare number or name is meant at the caller's own domain. */
function addressOf(target: string, { account }: Device): string {
  const address = target.trim().toLowerCase();
  return address.includes('@') ? address : `${address}@${account.slice(account.indexOf('@') + 1)}`;
}
