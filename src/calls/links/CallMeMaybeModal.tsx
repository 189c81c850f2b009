import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { modalContentStyles } from '../../core/ui/modalStyles';
import { useModalColors } from '../../core/ui/paperTheme';
import { QrCode } from '../../core/ui/QrCode';
import { copyToClipboard } from '../../foundation/texts';
import { phone } from '../../platform/phone';
import { CallLinksModal } from './CallLinksModal';
import type { AskForLinks } from './useCallLinks';

const SUBJECT = 'Call me, maybe?';

export interface CallMeMaybeModalProps {
  show: boolean;
  close(): void;
  /** Where a browser calls the account. */
  callUrl: string;
  accountId: string;
  publicUrl: string;
  /** The server offers them. */
  temporaryCallLinks: boolean;
  callLinks?: AskForLinks;
  notify(title: string, options: { body: string }): void;
}

/** Where others can reach the user. */
export function CallMeMaybeModal(props: CallMeMaybeModalProps): ReactElement {
  const { show, close, callUrl, accountId, publicUrl, temporaryCallLinks, callLinks, notify } = props;
  const [showsLinks, setShowsLinks] = useState(false);
  if (showsLinks && !show) setShowsLinks(false); // the next opening begins with the addresses
  const words = `You can call me using a Web browser at ${callUrl} or a SIP client at ${accountId}`;
  const { downloadPage } = phone.deployment;

  const copy = (): void => {
    copyToClipboard(callUrl);
    notify('Call me', { body: 'Web address copied to the clipboard' });
    close();
  };
  const email = (): void => {
    const body = `${words} or by using Nuvra client freely downloadable from ${downloadPage}`;
    phone.app
      .open(`mailto:?subject=${encodeURIComponent(SUBJECT)}&body=${encodeURIComponent(body)}`)
      .catch((error) => console.log('Error opening mail app', error));
    close();
  };
  const share = async (): Promise<void> => {
    const message = `${words} or by using the freely available Nuvra WebRTC client app at ${downloadPage}`;
    await phone.sharing.share({ subject: SUBJECT, message }).catch(() => undefined);
    close();
  };

  return (
    <>
      <Dialog visible={show && !showsLinks} title={SUBJECT} onBack={close} onBackdropPress={close}>
        <Text style={modalContentStyles.body}>Others can call you with a SIP client at:</Text>
        <Address>{accountId}</Address>
        <Text style={modalContentStyles.body}>or with a Web browser at:</Text>
        <Address>{callUrl}</Address>
        <View style={styles.code}>
          <QrCode value={callUrl} size={160} label="Code of the web address" />
        </View>
        <Text style={modalContentStyles.body}>Share these addresses with others:</Text>
        <View style={styles.buttons}>
          <IconButton icon="content-copy" size={34} accessibilityLabel="Copy the web address" onPress={copy} />
          <IconButton icon="email" size={34} accessibilityLabel="Send by e-mail" onPress={email} />
          <IconButton icon="share-variant" size={34} accessibilityLabel="Share" onPress={() => void share()} />
        </View>
        {temporaryCallLinks && callLinks ? (
          <DialogButton
            mode="outlined"
            icon="link-variant"
            label="Temporary links"
            onPress={() => setShowsLinks(true)}
          />
        ) : null}
      </Dialog>
      {callLinks ? (
        <CallLinksModal
          show={show && showsLinks}
          close={close}
          accountId={accountId}
          publicUrl={publicUrl}
          callLinks={callLinks}
          notify={notify}
        />
      ) : null}
    </>
  );
}

function Address({ children }: { children: string }): ReactElement {
  const { link } = useModalColors();
  return (
    <Text selectable style={[modalContentStyles.body, { color: link }]}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  code: { alignSelf: 'center', padding: 10, borderRadius: 6, backgroundColor: 'white' },
  buttons: { flexDirection: 'row', justifyContent: 'center' },
});
