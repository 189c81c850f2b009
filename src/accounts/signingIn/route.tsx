import type { ReactNode } from 'react';
import { operations } from '../../core/operations';
import { StatusBox } from '../../core/ui/StatusBox';
import { RegisterBox, type RegisterBoxProps } from './SignInScreen';

export const loginRoute = operations({
  login(): ReactNode {
    const { registrationState, status } = this.state;
    return (
      <>
        {registrationState === 'registered' ? null : <RegisterBox {...this._signInProperties()} />}
        {status ? <StatusBox message={status.msg} level={status.level} /> : null}
      </>
    );
  },

  _signInProperties(): RegisterBoxProps {
    const { state } = this;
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
      configurations: this.configurations,
      serversAccounts: state.serversAccounts,
      accountPasswords: state.accountPasswords,
      myPhoneNumber: state.myPhoneNumber,
      showQRCodeScanner: state.showQRCodeScanner,
      handleSignIn: this._signInFromForm,
      handleEnrollment: this.handleEnrollment,
      lookupNuvraServer: this.lookupNuvraServer,
      resetNuvraServerStatus: this.resetNuvraServerStatus,
      toggleQRCodeScannerFunc: this.toggleQRCodeScanner,
      requestCameraPermission: this.requestCameraPermission,
    };
  },
});
