import type { ReactElement } from 'react';
import { Image, ScrollView, StyleSheet } from 'react-native';
import logo from '../app/assets/images/logo.svg';
import { RegisterForm, type RegisterFormProps } from './RegisterForm';

export interface RegisterBoxProps extends RegisterFormProps {
  showLogo: boolean;
  orientation: 'portrait' | 'landscape';
  isTablet: boolean;
}

/** What a phone shows while nobody is signed in. */
export function RegisterBox({ showLogo, orientation, isTablet, ...form }: RegisterBoxProps): ReactElement {
  const isLandscape = orientation === 'landscape';
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[isLandscape ? styles.beside : styles.below, !isLandscape && !isTablet && styles.phone]}
    >
      {showLogo ? <Logo style={logoPlace(isLandscape, isTablet)} /> : null}
      <RegisterForm {...form} />
    </ScrollView>
  );
}

const Logo = ({ style }: { style: object }): ReactElement => (
  <Image source={{ uri: logo }} alt="" style={[styles.logo, style]} />
);

const logoPlace = (isLandscape: boolean, isTablet: boolean): object => {
  if (!isTablet) return isLandscape ? {} : styles.logoOnPhone;
  return isLandscape ? styles.logoBesideOnTablet : styles.logoOnTablet;
};

const styles = StyleSheet.create({
  below: { alignItems: 'center', paddingBottom: 20 },
  phone: { paddingTop: 20 },
  beside: { flexGrow: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-evenly', padding: 20 },
  logo: { width: 120, height: 120 },
  logoOnPhone: { marginTop: 10, marginBottom: 16 },
  logoOnTablet: { marginTop: 50, marginBottom: 100 },
  logoBesideOnTablet: { alignSelf: 'flex-start', marginTop: 200 },
});
