import { AppRegistry } from 'react-native';
import { type Phone, usePhone } from '../platform/phone';
import { App } from './App';
import { appNameRecord } from './appName';
import { prepareApp } from './entry';

export function startNuvra(phone: Phone, place: HTMLElement): void {
  usePhone(phone);
  prepareApp();
  AppRegistry.registerComponent(appNameRecord.name, () => App);
  AppRegistry.runApplication(appNameRecord.name, { rootTag: place });
}
