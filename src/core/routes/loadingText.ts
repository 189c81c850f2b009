import { operations } from '../operations';

export const loadingTexts = operations({
  /** Null or an empty text hides the loading dialog. */
  updateLoading(_text: string | null, _reason = ''): void {},
});
