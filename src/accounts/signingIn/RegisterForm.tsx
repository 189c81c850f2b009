import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { QRScanner } from '../../core/ui/QRScanner';
import { TextLink } from '../../core/ui/TextLink';
import type { Connection } from '../../nuvrartc/types';
import { openServerProject } from '../pages';
import type { StoredLogin } from './credentials';
import { EnrollmentModal } from './EnrollmentModal';
import { FormCard } from './FormCard';
import { LoginFields } from './LoginFields';
import { ServerChooser } from './ServerChooser';
import { ServerListModal } from './ServerListModal';
import { ServerStatus } from './ServerStatus';
import { useLogin } from './useLogin';
import { useServerChoice } from './useServerChoice';

export interface RegisterFormProps {
  nuvraDomain: string;
  defaultDomain: string;
  enrollmentUrl: string | null;
  serverSettingsUrl: string;
  passwordRecoveryUrl: string | null;
  NuvraServerDiscovery: boolean;
  NuvraServerDiscoveryResult: string | null;
  NuvraServerStatus: string;
  registrationInProgress: boolean;
  connection: Connection | null;
  configurations: Record<string, unknown>;
  serversAccounts: Record<string, StoredLogin>;
  accountPasswords: Record<string, string> | null;
  myPhoneNumber: string;
  showQRCodeScanner: boolean;
  handleSignIn(address: string, password: string): Promise<unknown>;
  handleEnrollment(account: { id: string; password: string; displayName: string; email: string }): unknown;
  lookupNuvraServer(domain: string, checkOnly?: boolean, force?: boolean): Promise<unknown>;
  resetNuvraServerStatus(): void;
  toggleQRCodeScannerFunc(): void;
  requestCameraPermission(): unknown;
}

/** Signs in with an address and a password, at this server or at another one. */
export function RegisterForm(props: RegisterFormProps): ReactElement {
  const { configurations, enrollmentUrl, nuvraDomain, NuvraServerDiscovery: isDiscovering, serversAccounts } = props;
  const [isChoosingKnown, setChoosingKnown] = useState(false);
  const [isEnrolling, setEnrolling] = useState(false);
  const choice = useServerChoice(props);
  const login = useLogin({ ...props, chosenDomain: choice.domain });
  const known = Object.keys(configurations);
  const isKnown = known.includes(choice.domain);

  const connectionState = props.connection?.state ?? null;
  const showsStatus = Object.keys(serversAccounts).length > 0 && isLive(props.connection);

  const askForCamera = useEffectEvent(() => void props.requestCameraPermission());
  useEffect(() => {
    if (props.showQRCodeScanner) askForCamera();
  }, [props.showQRCodeScanner]);

  function use(domain: string): void {
    setChoosingKnown(false);
    if (domain) login.fill(serversAccounts[domain]);
    choice.use(domain);
  }

  if (props.showQRCodeScanner)
    return (
      <FormCard subtitle="Scan domain...">
        <QRScanner
          showMarker
          containerStyle={styles.scanner}
          onCancel={props.toggleQRCodeScannerFunc}
          onRead={({ data }) => {
            props.toggleQRCodeScannerFunc();
            choice.readCode(data);
          }}
        />
      </FormCard>
    );

  return (
    <FormCard subtitle={choice.isOpen ? 'Choose server' : 'Sign in to continue'}>
      {choice.isOpen ? (
        <ServerChooser
          {...choice}
          isKnown={isKnown}
          note={showsStatus ? '' : props.NuvraServerStatus}
          isDiscovering={isDiscovering}
          use={() => use(choice.domain)}
          scanCode={props.toggleQRCodeScannerFunc}
        />
      ) : (
        <>
          <LoginFields
            login={login}
            isBusy={isDiscovering || props.registrationInProgress}
            isDiscovering={isDiscovering}
            canSignUp={Boolean(enrollmentUrl)}
            canRecover={Boolean(props.serverSettingsUrl && props.passwordRecoveryUrl)}
            signUp={() => setEnrolling(true)}
          />
          <Text style={styles.server}>Nuvra server: {nuvraDomain}</Text>
        </>
      )}
      {showsStatus ? (
        <ServerStatus
          connectionState={connectionState}
          isDiscovering={isDiscovering}
          isVerified={choice.isVerified}
          discoveryStatus={props.NuvraServerStatus}
        />
      ) : null}
      {isDiscovering || login.isSigningIn ? null : (
        <TextLink onPress={choice.toggle}>
          {choice.domain === nuvraDomain ? 'Choose another Nuvra server?' : 'Back to current Nuvra server'}
        </TextLink>
      )}
      {choice.isOpen ? (
        <>
          {isKnown ? (
            <DialogButton
              mode="outlined"
              label={`Show servers (${known.length})`}
              accessibilityLabel="Show list of known Nuvra servers"
              onPress={() => setChoosingKnown(true)}
              style={styles.listButton}
            />
          ) : null}
          <TextLink onPress={openServerProject}>Install your own Nuvra server?</TextLink>
        </>
      ) : null}
      <ServerListModal
        show={isChoosingKnown}
        close={() => setChoosingKnown(false)}
        known={known}
        chosen={choice.domain}
        use={use}
      />
      <EnrollmentModal
        show={isEnrolling}
        enrollmentUrl={enrollmentUrl ?? ''}
        myPhoneNumber={props.myPhoneNumber}
        handleEnrollment={(account) => {
          setEnrolling(false);
          if (!account) return;
          login.take(account);
          props.handleEnrollment(account);
        }}
      />
    </FormCard>
  );
}

const isLive = (connection: Connection | null): boolean =>
  connection !== null && connection.state !== 'closed' && connection.state !== 'disconnected';

const styles = StyleSheet.create({
  scanner: { flexGrow: 0, flexBasis: 300, height: 300, borderRadius: 12, overflow: 'hidden' },
  server: { textAlign: 'center' },
  listButton: { width: 180, alignSelf: 'center' },
});
