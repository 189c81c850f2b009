import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import type { ConferenceSettings } from '../accounts/signingIn/serverConfiguration';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { useModalColors } from '../core/ui/paperTheme';
import { QrCode } from '../core/ui/QrCode';
import { copyToClipboard } from '../foundation/texts';
import { phone } from '../platform/phone';

const SUBJECT = 'Join conference, maybe?';

/** The same for all rooms of a server. */
export interface RoomLinkSettings {
  publicUrl: string;
  nuvraDomain: string;
  conferenceSettings: ConferenceSettings | null;
  /** Tells the user what has happened. */
  notify(title: string, options: { body: string }): void;
}

export interface ShareConferenceLinkModalProps extends RoomLinkSettings {
  show: boolean;
  close(): void;
  /** The part of the room's address before "@". */
  conferenceRoom: string;
}

type Ways = Pick<ShareConferenceLinkModalProps, 'conferenceRoom' | 'conferenceSettings' | 'publicUrl'>;

const webAddress = ({ conferenceRoom, publicUrl }: Ways): string =>
  `${publicUrl.replace(/\/+$/, '')}/conference/${encodeURIComponent(conferenceRoom)}`;

const byTelephone = ({ conferenceRoom, conferenceSettings }: Ways): string[] => {
  const { pstnBridge, sipBridge } = conferenceSettings ?? {};
  return [
    ...(pstnBridge ? [`PSTN access number: ${pstnBridge}`] : []),
    ...(pstnBridge && conferenceRoom ? [`Room number: ${conferenceRoom}`] : []),
    ...(sipBridge && conferenceRoom ? [`SIP audio: ${conferenceRoom}@${sipBridge}`] : []),
  ];
};

/** All ways into the room, a line for each. */
export const joinText = (ways: Ways): string =>
  [`Web: ${webAddress(ways)}`, ...byTelephone(ways)].map((way) => `• ${way}`).join('\n');

/** Brings others into a room, with or without the app. */
export function ShareConferenceLinkModal(props: ShareConferenceLinkModalProps): ReactElement {
  const { close, show } = props;
  return (
    <DialogWindow visible={show} onBack={close} onBackdropPress={close}>
      {show ? <Content {...props} /> : null}
    </DialogWindow>
  );
}

function Content(props: ShareConferenceLinkModalProps): ReactElement {
  const { close, conferenceRoom, notify, nuvraDomain } = props;
  const { link } = useModalColors();
  const text = joinText(props);
  const copy = (): void => {
    copyToClipboard(text);
    notify('Call me', { body: 'Web address copied to the clipboard' });
    close();
  };
  const mail = (): void => {
    const { downloadPage } = phone.deployment;
    const body = `You can join the conference using one of these:\n\n${text}\n\nThe Nuvra client is freely downloadable from ${downloadPage}`;
    phone.app
      .open(`mailto:?subject=${encodeURIComponent(SUBJECT)}&body=${encodeURIComponent(body)}`)
      .catch(() => console.error('Error opening mail app'));
    close();
  };
  const share = (): void => {
    const message = `You can join my conference using one of these:\n\n${text}`;
    phone.sharing.share({ subject: SUBJECT, message }).then(close, close);
  };
  return (
    <DialogCard
      title="Share conference link?"
      buttons={
        <View style={styles.buttons}>
          <IconButton
            icon="content-copy"
            size={34}
            style={styles.button}
            accessibilityLabel="Copy link"
            onPress={copy}
          />
          <IconButton
            icon="email"
            size={34}
            style={styles.button}
            accessibilityLabel="Send link by e-mail"
            onPress={mail}
          />
          <IconButton
            icon="share-variant"
            size={34}
            style={styles.button}
            accessibilityLabel="Share link"
            onPress={share}
          />
        </View>
      }
    >
      <Text style={[styles.url, { color: link }]}>{webAddress(props)}</Text>
      {byTelephone(props).map((way) => (
        <Text key={way} style={styles.way}>
          {way}
        </Text>
      ))}
      <View style={styles.code}>
        <QrCode value={`nuvra://${nuvraDomain}/conference/${conferenceRoom}`} size={180} label="Link to the room" />
      </View>
      <Text style={styles.way}>Share the conference web link:</Text>
    </DialogCard>
  );
}

const styles = StyleSheet.create({
  url: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  way: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
  code: { alignSelf: 'center', padding: 12, marginVertical: 8, backgroundColor: '#ffffff', borderRadius: 8 },
  buttons: { width: '100%', flexDirection: 'row', justifyContent: 'center', gap: 12 },
  button: { margin: 0 },
});
