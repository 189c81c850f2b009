import { AppRegistry } from 'react-native';
import { type Phone, usePhone } from '../platform/phone';
import { appNameRecord } from './appName';
import { prepareApp } from './entry';
import { Nuvra } from './Nuvra';

export function startNuvra(phone: Phone, place: HTMLElement): void {
  usePhone(phone);
  prepareApp();
  AppRegistry.registerComponent(appNameRecord.name, () => Nuvra);
  AppRegistry.runApplication(appNameRecord.name, { rootTag: place });
}
