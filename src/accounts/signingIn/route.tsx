import type { ReactNode } from 'react';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { StatusBox } from '../../core/ui/StatusBox';
import { RegisterBox, type RegisterBoxProps } from './SignInScreen';

export const loginRoute = operations({
  login(): ReactNode {
    const { registrationState, status } = this.state;
    return (
      <>
        {registrationState === 'registered' ? null : <RegisterBox {...signInProperties(this)} />}
        {status ? <StatusBox message={status.msg} level={status.level} /> : null}
      </>
    );
  },
});

function signInProperties(root: Nuvra): RegisterBoxProps {
  const { state } = root;
  return {
    showLogo: true,
    orientation: state.orientation,
    isTablet: state.isTablet,
    nuvraDomain: state.nuvraDomain,
    defaultDomain: state.defaultDomain,
    enrollmentUrl: state.enrollmentUrl,
    serverSettingsUrl: state.serverSettingsUrl,
    passwordRecoveryUrl: state.passwordRecoveryUrl,
    NuvraServerDiscovery: state.NuvraServerDiscovery,
    NuvraServerDiscoveryResult: state.NuvraServerDiscoveryResult,
    NuvraServerStatus: state.NuvraServerStatus,
    registrationInProgress: state.registrationState !== null && state.registrationState !== 'failed',
    connection: state.connection,
    configurations: root.configurations,
    serversAccounts: state.serversAccounts,
    accountPasswords: state.accountPasswords,
    myPhoneNumber: state.myPhoneNumber,
    showQRCodeScanner: state.showQRCodeScanner,
    handleSignIn: root._signInFromForm,
    handleEnrollment: root.handleEnrollment,
    lookupNuvraServer: root.lookupNuvraServer,
    resetNuvraServerStatus: root.resetNuvraServerStatus,
    toggleQRCodeScannerFunc: root.toggleQRCodeScanner,
    requestCameraPermission: root.requestCameraPermission,
  };
}
