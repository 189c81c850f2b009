import { halfDayClockText } from '../../foundation/clockTexts';

/** "3:07:09 PM", wherever the phone is. */
export const clockTime = (date: Date): string =>
  halfDayClockText(date.getHours(), date.getMinutes(), date.getSeconds());
