import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text, TextInput } from 'react-native-paper';
import { inviteesOfRoom } from '../../conference/invitableContacts';
import type { Contact } from '../../contacts/contact';
import { Chip } from '../../core/ui/Chip';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Field } from '../../core/ui/Field';
import { useModalColors } from '../../core/ui/paperTheme';
import { isConferenceUri } from '../../foundation/addresses';
import { domainOf, userPart } from '../../foundation/addressParts';
import { random6DigitRoom, roomAddress, roomProblem, sanitizeParticipants, typedRoom } from './roomNames';

export interface RoomChoice {
  audio: boolean;
  video: boolean;
  participants: string[];
  domain?: string | null;
}

export interface ConferenceModalProps {
  show: boolean;
  /** An empty room: the dialog was left without one. */
  handleConferenceCall(room: string, options?: RoomChoice): void;
  /** Its first part is the room that the dialog proposes; empty for none. */
  targetUri: string;
  /** By room name: whom the user has invited there before. */
  myInvitedParties: Record<string, string[]>;
  accountId: string;
  /** While one is selected, the room is the contact's. */
  selectedContact: Contact | null;
  defaultDomain: string;
  defaultConferenceDomain: string;
}

/** Asks for a room, and joins it by sound alone or with pictures. */
export const ConferenceModal = ({ show, ...form }: ConferenceModalProps): ReactElement => {
  const leave = (): void => form.handleConferenceCall('');
  return (
    <DialogWindow visible={show} onBack={leave} onBackdropPress={leave} backdropLabel="Close join conference">
      <RoomForm key={form.targetUri} {...form} />
    </DialogWindow>
  );
};

function RoomForm(props: Omit<ConferenceModalProps, 'show'>): ReactElement {
  const { defaultDomain, handleConferenceCall, selectedContact, targetUri } = props;
  const [isSuggested, setSuggested] = useState(!userPart(targetUri));
  const [room, setRoom] = useState(() => userPart(targetUri) || random6DigitRoom());
  const [invitees, setInvitees] = useState(() => inviteesOf(room, props));
  const problem = roomProblem(room);
  const elsewhere = otherDomain(addressOf(room, props), props);

  function changeRoom(next: string): void {
    setSuggested(false);
    if (next === room) return;
    setRoom(next);
    setInvitees(inviteesOf(next, props));
  }
  function join(video: boolean): void {
    const participants = invitees.map((one) => (one.includes('@') ? one : `${one}@${defaultDomain}`));
    handleConferenceCall(addressOf(room, props), { audio: true, video, participants, domain: defaultDomain });
  }
  return (
    <DialogCard
      title="Join conference"
      buttons={[false, true].map((video) => (
        <DialogButton
          key={String(video)}
          label={video ? 'Video' : 'Audio'}
          icon={video ? 'video' : 'speaker'}
          disabled={!room || problem !== null}
          onPress={() => join(video)}
        />
      ))}
    >
      {selectedContact ? (
        <Text style={styles.room}>{room}</Text>
      ) : (
        <RoomField room={room} isSuggested={isSuggested} problem={problem} change={changeRoom} />
      )}
      {elsewhere ? <Text style={styles.heading}>at {elsewhere}</Text> : null}
      {invitees.length > 0 ? (
        <Invitees
          invitees={invitees}
          removeParticipant={(place) => setInvitees(invitees.filter((_, index) => index !== place))}
        />
      ) : null}
    </DialogCard>
  );
}

function RoomField({
  change,
  isSuggested,
  problem,
  room,
}: {
  room: string;
  /** Nobody has chosen it yet. */
  isSuggested: boolean;
  problem: string | null;
  change(room: string): void;
}): ReactElement {
  const { isDark } = useModalColors();
  const [isFocused, setFocused] = useState(false);
  return (
    <View>
      <Field
        label="Room name or dial-in number"
        value={room}
        placeholder={isFocused ? undefined : '123456'}
        maxLength={64}
        autoCapitalize="none"
        autoCorrect={false}
        textColor={isSuggested ? '#9aa0a6' : undefined}
        onFocus={() => {
          setFocused(true);
          if (isSuggested) change('');
        }}
        onBlur={() => setFocused(false)}
        onChangeText={(text) => change(typedRoom(text))}
        right={
          room && !isSuggested ? (
            <TextInput.Icon icon="close" accessibilityLabel="Clear room name" onPress={() => change('')} />
          ) : null
        }
      />
      {problem ? <Text style={[styles.problem, { color: isDark ? '#FFB74D' : '#B45309' }]}>{problem}</Text> : null}
    </View>
  );
}

const Invitees = ({
  invitees,
  removeParticipant,
}: {
  invitees: string[];
  removeParticipant(place: number): void;
}): ReactElement => (
  <View style={styles.invitees}>
    <Text style={styles.heading}>Invited participants:</Text>
    <View style={styles.chips}>
      {invitees.map((invitee, place) => (
        <Chip
          // oxlint-disable-next-line react/no-array-index-key
          key={`${invitee} ${place}`}
          sign="account"
          name={userPart(invitee)}
          icon="close"
          action={`Remove ${userPart(invitee)}`}
          onPress={() => removeParticipant(place)}
        />
      ))}
    </View>
  </View>
);

type Proposal = Omit<ConferenceModalProps, 'show'>;

/** A link may lead to a room elsewhere; what the user types is one of the own server. */
function addressOf(room: string, { defaultConferenceDomain, targetUri }: Proposal): string {
  const isOffered = isConferenceUri(targetUri) && room === userPart(targetUri);
  return roomAddress(room, isOffered ? domainOf(targetUri) : defaultConferenceDomain);
}

/** Null for a room of the own server. */
function otherDomain(address: string, { defaultConferenceDomain }: Proposal): string | null {
  const domain = domainOf(address);
  return domain === defaultConferenceDomain.toLowerCase() ? null : domain;
}

/** Asked again at each opening and for each room: whoever was taken off once is wanted the next time. */
function inviteesOf(room: string, proposal: Proposal): string[] {
  const { accountId, myInvitedParties, selectedContact } = proposal;
  if (!room) return [];
  const address = addressOf(room, proposal);
  // A room elsewhere may have the name of the user's own, but not its people.
  const invited = otherDomain(address, proposal) ? [] : inviteesOfRoom(myInvitedParties, address);
  const known = selectedContact?.participants ?? invited;
  return sanitizeParticipants(known, address, accountId);
}

const styles = StyleSheet.create({
  room: { fontSize: 18, lineHeight: 24 },
  problem: { paddingTop: 6, fontSize: 13, lineHeight: 18, letterSpacing: 0 },
  invitees: { gap: 8 },
  heading: { fontSize: 14, lineHeight: 20 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
});
