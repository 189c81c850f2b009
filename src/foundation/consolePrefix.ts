import { phone } from '../platform/phone';
import { osLabel } from './deviceTexts';

const stamped = Symbol.for('nuvra.consoleNamesPhone');

/** Every plain console line begins with the phone that wrote it. A second call changes nothing. */
export function nameThePhoneOnTheConsole(): void {
  if (stamped in console.log) return;
  const { log, warn } = console;
  const prefix = `[${phone.device.model.trim()} ${osLabel(phone.device)}]`;
  console.log = Object.assign((...values: unknown[]) => log(prefix, ...values), { [stamped]: true });
  console.warn = (...values: unknown[]) => {
    const isAboutHtmlTag = String(values[0]).includes('There is no custom renderer registered for tag');
    if (!isAboutHtmlTag) warn(...values);
  };
}
