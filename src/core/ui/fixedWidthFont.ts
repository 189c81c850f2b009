import { phone } from '../../platform/phone';

/** For numbers and ids that people compare character by character. */
export const fixedWidthFont = (): { fontFamily: string } => ({
  fontFamily: phone.device.os === 'ios' ? 'Menlo, monospace' : 'monospace',
});
