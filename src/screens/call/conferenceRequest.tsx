import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { METADATA } from '../../foundation/contentTypes';
import { metadataMessage } from '../../foundation/metadataMessage';
import { phone } from '../../platform/phone';
import { roomOfTwo } from '../home/conferenceRoom';
import type { CallScreenProps } from './CallScreenProps';
import { type Peer, peerLabel } from './peerLabel';
import { REQUEST_LASTS_MS, useRequest } from './useRequest';

export interface RoomInvitation {
  /** The other side has not answered yet. */
  isPending: boolean;
  isOpen: boolean;
  /** The question whether to ask. */
  setOpen(open: boolean): void;
  sendConferenceRequest(): void;
}

/** Asks the other side to go on in a room, where others can join. Whoever agrees is taken there by the root. */
export function useRoomInvitation(screen: CallScreenProps, media: 'audio' | 'video'): RoomInvitation {
  const { accountId, call, defaultConferenceDomain, sendMessage } = screen;
  const { answered, ask, isPending } = useRequest();
  const [isOpen, setOpen] = useState(false);
  useAnswer((requestId) => void answered(requestId));

  const sendConferenceRequest = (): void => {
    setOpen(false);
    if (!call) return;
    const id = phone.crypto.uuid();
    const now = Date.now();
    const { uri } = call.remoteIdentity;
    const request = {
      action: 'conference_request',
      messageId: id,
      timestamp: new Date(now),
      uri,
      room: `${roomOfTwo(accountId, uri)}@${defaultConferenceDomain}`,
      expires: new Date(now + REQUEST_LASTS_MS).toISOString(),
      requester: accountId,
      call_id: call._callId,
      media,
    };
    ask(id, () => {
      void sendMessage(uri, metadataMessage(id, request), METADATA);
      console.log('[conference-request] sent →', uri, 'room=', request.room, 'reqId=', id);
    });
  };
  return { isPending, isOpen, setOpen, sendConferenceRequest };
}

export function RoomInvitationDialog({ invitation, peer }: { invitation: RoomInvitation; peer: Peer }): ReactElement {
  const { isOpen, isPending, sendConferenceRequest, setOpen } = invitation;
  const name = peerLabel(peer);
  const close = (): void => setOpen(false);
  return (
    <Dialog
      visible={isOpen}
      title="Escalate to conference"
      onBack={close}
      onBackdropPress={close}
      style={styles.card}
      buttons={
        <>
          <DialogButton mode="text" label="Cancel" onPress={close} />
          <DialogButton
            icon="account-multiple-plus"
            label={isPending ? 'Inviting…' : 'Invite'}
            disabled={isPending}
            onPress={sendConferenceRequest}
          />
        </>
      }
    >
      <Text style={styles.text}>
        Invite {name || 'the other party'} into a video conference? They will receive a request and can accept or
        decline.
      </Text>
    </Dialog>
  );
}

/** Only refusals are told: who agrees has left this screen. */
function useAnswer(resolved: (requestId: string) => void): void {
  const handle = useEffectEvent(resolved);
  useEffect(() => {
    const following = phone.events.on<{ requestId?: string }>('conferenceRequestResolved', ({ requestId }) => {
      if (requestId) handle(requestId);
    });
    return () => following.remove();
  }, []);
}

const styles = StyleSheet.create({ card: { maxWidth: 440 }, text: { fontSize: 16, lineHeight: 22 } });
