import type { ReactElement } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import logo from '../../app/assets/images/logo.svg';
import { keepFieldInSight } from '../../core/ui/keepFieldInSight';
import { Picture } from '../../core/ui/Picture';
import { useCoveredByKeyboard } from '../../core/ui/screen';
import { RegisterForm, type RegisterFormProps } from './RegisterForm';

export interface RegisterBoxProps extends RegisterFormProps {
  showLogo: boolean;
  orientation: 'portrait' | 'landscape';
  isTablet: boolean;
}

/** What a phone shows while nobody is signed in. */
export function RegisterBox({ showLogo, orientation, isTablet, ...props }: RegisterBoxProps): ReactElement {
  const keyboard = useCoveredByKeyboard();
  const isBeside = orientation === 'landscape';
  return (
    // The same one in both shapes: whoever turns the phone goes on writing.
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={{ marginBottom: keyboard }}
      contentContainerStyle={isBeside ? styles.sideBySide : [styles.below, !isTablet && styles.belowOnPhone]}
      onLayout={keepFieldInSight}
    >
      {showLogo ? <Logo style={logoStyles[isTablet ? 'tablet' : 'phone'][isBeside ? 'beside' : 'above']} /> : null}
      <RegisterForm {...props} />
    </ScrollView>
  );
}

const Logo = ({ style }: { style: object }): ReactElement => (
  <Picture address={logo} alt="" style={[styles.logo, style]} />
);

const logoStyles = {
  phone: StyleSheet.create({ above: { marginTop: 10, marginBottom: 16 }, beside: {} }),
  tablet: StyleSheet.create({
    above: { marginTop: 50, marginBottom: 100 },
    beside: { alignSelf: 'flex-start', marginTop: 200 },
  }),
};

const styles = StyleSheet.create({
  below: { alignItems: 'center', paddingBottom: 20 },
  belowOnPhone: { paddingTop: 20 },
  sideBySide: {
    flexGrow: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-evenly',
    paddingVertical: 20,
  },
  logo: { width: 120, height: 120 },
});
