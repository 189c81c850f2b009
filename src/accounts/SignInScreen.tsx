import type { ReactElement } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import logo from '../app/assets/images/logo.svg';
import { RegisterForm, type RegisterFormProps } from './RegisterForm';
import { Picture } from '../core/ui/Picture';

export interface RegisterBoxProps extends RegisterFormProps {
  showLogo: boolean;
  orientation: 'portrait' | 'landscape';
  isTablet: boolean;
}

/** What a phone shows while nobody is signed in. */
export function RegisterBox({ showLogo, orientation, isTablet, ...props }: RegisterBoxProps): ReactElement {
  const form = <RegisterForm {...props} />;
  if (orientation === 'landscape')
    return (
      <View style={styles.sideBySide}>
        {showLogo ? <Logo style={isTablet && styles.besideOnTablet} /> : null}
        <ScrollView style={styles.column} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.centred}>
          {form}
        </ScrollView>
      </View>
    );
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[styles.below, !isTablet && styles.belowOnPhone]}
    >
      {showLogo ? <Logo style={isTablet ? styles.aboveOnTablet : styles.aboveOnPhone} /> : null}
      {form}
    </ScrollView>
  );
}

const Logo = ({ style }: { style: object | false }): ReactElement => (
  <Picture address={logo} alt="" style={[styles.logo, style]} />
);

const styles = StyleSheet.create({
  below: { alignItems: 'center', paddingBottom: 20 },
  belowOnPhone: { paddingTop: 20 },
  sideBySide: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-evenly' },
  column: { flexGrow: 0, flexShrink: 0, height: '100%' },
  centred: { flexGrow: 1, justifyContent: 'center', padding: 20 },
  logo: { width: 120, height: 120 },
  aboveOnPhone: { marginTop: 10, marginBottom: 16 },
  aboveOnTablet: { marginTop: 50, marginBottom: 100 },
  besideOnTablet: { alignSelf: 'flex-start', marginTop: 200 },
});
