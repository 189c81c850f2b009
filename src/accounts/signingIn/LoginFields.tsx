import { type ReactElement, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { TextInput } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { Field, type FieldHandle } from '../../core/ui/Field';
import { TextLink } from '../../core/ui/TextLink';
import { openPasswordRecovery } from '../pages';
import type { Login } from './useLogin';

export interface LoginFieldsProps {
  login: Login;
  /** The server can't take a sign-in now. */
  isBusy: boolean;
  isDiscovering: boolean;
  canSignUp: boolean;
  canRecover: boolean;
  signUp(): void;
}

export function LoginFields({
  login,
  isBusy,
  isDiscovering,
  canSignUp,
  canRecover,
  signUp,
}: LoginFieldsProps): ReactElement {
  const { address, password, isSigningIn, isValid } = login;
  const [isPasswordVisible, setPasswordVisible] = useState(false);
  const passwordField = useRef<FieldHandle>(null);
  return (
    <>
      <Field
        label="SIP address"
        placeholder={canSignUp ? 'No address? Just Sign up!' : ''}
        value={address}
        onChangeText={login.changeAddress}
        autoCapitalize="none"
        autoComplete="username"
        inputMode="email"
        returnKeyType="next"
        submitBehavior="submit"
        onSubmitEditing={() => passwordField.current?.focus()}
        right={
          address || password ? (
            <TextInput.Icon icon="close" accessibilityLabel="Clear address and password" onPress={login.clear} />
          ) : null
        }
      />
      <Field
        ref={passwordField}
        label="Password"
        placeholder="Password"
        value={password}
        onChangeText={login.changePassword}
        secureTextEntry={!isPasswordVisible}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="current-password"
        returnKeyType="go"
        onSubmitEditing={() => void login.signIn()}
        right={
          <TextInput.Icon
            icon={isPasswordVisible ? 'eye-off' : 'eye'}
            accessibilityLabel={isPasswordVisible ? 'Hide password' : 'Show password'}
            onPress={() => setPasswordVisible(!isPasswordVisible)}
          />
        }
      />
      {address ? (
        <DialogButton
          label={isSigningIn ? 'Signing In...' : 'Sign In'}
          accessibilityLabel="Sign In"
          loading={isSigningIn}
          disabled={isBusy || !isValid}
          onPress={() => void login.signIn()}
          style={styles.button}
        />
      ) : null}
      {!address && canSignUp ? (
        <DialogButton label="Sign Up" disabled={isSigningIn || isDiscovering} onPress={signUp} style={styles.button} />
      ) : null}
      {address && canRecover && !isSigningIn ? (
        <TextLink onPress={openPasswordRecovery}>Recover lost password...</TextLink>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({ button: { width: 150, alignSelf: 'center' } });
