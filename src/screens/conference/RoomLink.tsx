import type { ReactElement } from 'react';
import { ShareConferenceLinkModal } from '../../conference/ShareConferenceLinkModal';
import { userPart } from '../../foundation/addressParts';
import type { RoomScreen } from './RoomScreen';

/** Brings others into this room. */
export function RoomLink({ call, linkSettings, open, opened, reconnectingCall }: RoomScreen): ReactElement {
  const room = userPart(call.remoteIdentity.uri);
  return (
    <ShareConferenceLinkModal
      {...linkSettings}
      show={opened === 'link' && !reconnectingCall}
      close={() => open(null)}
      conferenceRoom={room}
    />
  );
}
