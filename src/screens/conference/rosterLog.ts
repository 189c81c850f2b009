import { isBridge } from '../../conference/visit/roomPeople';
import type { RoomVisit } from '../../conference/visit/RoomVisit';
import { userPart } from '../../foundation/addressParts';
import type { ConferenceCall, Participant, RoomPerson } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { type SketchedRoom, sketchRoom } from './layoutSketch';
import { codecLabel } from './videoCodecs';

interface Roster {
  call: ConferenceCall;
  visit: RoomVisit;
  stage: {
    people: { list: readonly Participant[] };
    figures: { stalled: ReadonlySet<string> };
    pinned: readonly RoomPerson[];
  };
}

const LONGEST_NAME = 20;

/** What the console says of who is in the room and what the screen shows of them. */
export function rosterLines(reason: string, { call, stage, visit }: Roster): string[] {
  const { people, figures, pinned } = stage;
  const count = people.list.length + 1;
  const { height, width } = phone.window.size();
  const tracks = ([stream]: readonly MediaStream[]): string =>
    `audio:${stream?.getAudioTracks().length ?? 0} video:${stream?.getVideoTracks().length ?? 0}`;
  const others = people.list.map((one, place) => {
    const hasPicture = (one.streams[0]?.getVideoTracks().length ?? 0) > 0;
    const type = isBridge(one) ? 'bridge' : hasPicture ? 'webrtc' : 'sip';
    const isStalled = figures.stalled.has(one.id) ? 'Y' : 'N';
    return (
      `${place + 2}/${count} ${one.identity.uri || '(unknown)'} type:${type} ${tracks(one.streams)} ` +
      `codec:${codecLabel(one._pc)} stalled:${isStalled}`
    );
  });
  const own = call.localIdentity.uri;
  const room: SketchedRoom = {
    view: visit.view === 'video' ? 'video' : 'audio',
    isLandscape: width > height,
    self: shortLabel(own, true),
    others: people.list.filter(({ id }) => !figures.stalled.has(id)).map(({ identity }) => shortLabel(identity.uri)),
    pinned: pinned
      .filter(({ id }) => !figures.stalled.has(id))
      .map(({ id, identity }) => ({ label: shortLabel(identity.uri, id === call.id), isSelf: id === call.id })),
    isSelfShown: visit.showsMyself && visit.wantsCamera,
  };
  return [
    `=== participants after ${reason} (viewMode=${room.view}) ===`,
    `1/${count} ${own || '(local)'} type:webrtc ${tracks(call.getLocalStreams())} codec:${codecLabel(call._pc)} stalled:N self`,
    ...others,
    ...sketchRoom(room),
  ].map((line) => `[conference] [grid] ${line}`);
}

export function shortLabel(address: string, isSelf = false): string {
  const user = userPart(address) || '?';
  const short = user.length > LONGEST_NAME ? `${user.slice(0, LONGEST_NAME - 1)}~` : user;
  return isSelf ? `${short}*` : short;
}
