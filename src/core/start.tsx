import type { ReactElement, Ref } from 'react';
import { AppRegistry } from 'react-native';
import { PaperProvider } from 'react-native-paper';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { type Phone, usePhone } from '../platform/phone';
import { Nuvra } from './Nuvra';
import { Icon } from './ui/Icon';

export const App = ({ ref }: { ref?: Ref<Nuvra> }): ReactElement => (
  <SafeAreaProvider>
    <PaperProvider
      settings={{
        icon: (icon) => (
          <Icon name={String(icon.name)} size={icon.size} {...(icon.color ? { color: icon.color } : {})} />
        ),
      }}
    >
      <Nuvra ref={ref} />
    </PaperProvider>
  </SafeAreaProvider>
);

export function startNuvra(phone: Phone, place: HTMLElement): void {
  usePhone(phone);
  AppRegistry.registerComponent('Nuvra', () => App);
  AppRegistry.runApplication('Nuvra', { rootTag: place });
}
