import type { Accounts } from '../accounts/Accounts';
import { Refused, type Requests } from '../connections/requests';
import type { RoomRequestKind } from '../../src/nuvrartc/wire';
import { plainAddress } from './Invitations';
import { ClientSeat } from './Seat';
import type { SimulatedSeats } from './SimulatedSeats';
import { KICKED, type VideoRooms } from './VideoRooms';

const RADIO = 'application/vnd.drv.radio-ptt+json';
const ROOM_DOMAIN = /^conference\./;

/** Whoever sits in a room may do this there. */
export const roomRequests = (
  accounts: Accounts,
  rooms: VideoRooms,
  simulated: SimulatedSeats,
): Pick<Requests, RoomRequestKind> => ({
  'videoroom-join': ({ session, uri, sdp, audio, video }, device, afterwards) => {
    const [name = '', domain = ''] = uri.split('@');
    if (!ROOM_DOMAIN.test(domain) || !accounts.domains.includes(domain.replace(ROOM_DOMAIN, ''))) {
      throw new Refused('404 No such room');
    }
    const joining = rooms.join(session, device, `${name}@${domain}`);
    if (joining) {
      const { room, seat } = joining;
      afterwards(() => {
        room.join(seat, sdp, { audio, video }, () => rooms.leave(room, seat, '488 Not Acceptable Here'));
        rooms.addCandidates(session, [], device); // those that were quicker than the offer
        rooms.invitations.joined(room, session, device);
      });
    }
    return {};
  },
  'videoroom-session-trickle': ({ session, candidates }, device) => {
    rooms.addCandidates(session, candidates, device);
    return {};
  },
  'videoroom-leave': ({ session }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    afterwards(() => rooms.leave(room, seat, '200 OK'));
    return {};
  },

  'videoroom-configure': ({ session, active_participants }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    afterwards(() => room.choose(active_participants, seat));
    return {};
  },
  'videoroom-message': (given, device, afterwards) => {
    const { room, seat } = rooms.seatOf(given.session, device);
    afterwards(() => {
      if (given.content_type === RADIO) simulated.key(room, given.content, seat);
      else room.say(given, seat);
    });
    return {};
  },
  'videoroom-composing-indication': ({ session, state }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    afterwards(() => room.tellOthers(seat, 'composing-indication', { sender: seat.person, state, refresh: 60 }));
    return {};
  },

  'videoroom-invite': ({ session, participants }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    afterwards(() => {
      for (const address of participants) rooms.invitations.invite(room, seat, address);
    });
    return {};
  },
  'videoroom-remove': ({ session, participants }, device, afterwards) => {
    const { room } = rooms.seatOf(session, device);
    afterwards(() => {
      for (const given of participants) {
        rooms.invitations.withdraw(room, given);
        for (const seat of room.people) {
          if (seat.id === given || seat.person.uri === plainAddress(given)) rooms.leave(room, seat, KICKED);
        }
      }
      void simulated.tendBridge(room);
    });
    return {};
  },

  'videoroom-mute-audio-participants': ({ session }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    afterwards(() => room.muteAll(seat));
    return {};
  },
  'videoroom-mute-participant': ({ session, participant_id, muted }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    const meant = room.named(participant_id, seat);
    if (!meant) throw new Refused('404 No such participant');
    afterwards(() => {
      if (meant instanceof ClientSeat) {
        meant.tell('mute-request', { originator: meant === seat ? seat.session : seat.id, muted });
      } else simulated.change(room, meant, { muted });
    });
    return {};
  },
  'videoroom-toggle-hand': ({ session, session_id }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    const meant = room.named(session_id ?? session, seat);
    if (!meant) throw new Refused('404 No such participant');
    afterwards(() => room.toggleHand(meant.id));
    return {};
  },

  'videoroom-feed-attach': ({ session, publisher, feed }, device, afterwards) => {
    const { room, seat } = rooms.seatOf(session, device);
    const meant = room.find(publisher);
    if (!meant?.publication || meant === seat) throw new Refused('404 No such publisher');
    afterwards(() => seat.attach(feed, meant));
    return {};
  },
  'videoroom-feed-answer': ({ session, feed, sdp }, device) => {
    const { seat } = rooms.seatOf(session, device);
    seat.work(feed, () => seat.feed(feed)?.takeAnswer(sdp));
    return {};
  },
  'videoroom-feed-detach': ({ session, feed }, device) => {
    rooms.seatOf(session, device).seat.detach(feed);
    return {};
  },
  'videoroom-session-update': ({ session, options }, device) => {
    const { seat } = rooms.seatOf(session, device);
    seat.work(session, () => seat.feed(session)?.showVideo(options.video));
    return {};
  },
});
