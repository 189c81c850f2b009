import { withoutAsc } from '../foundation/fileKinds';

/** People send the logs of their apps under such names. */
export const isSupportLog = (filename = ''): boolean =>
  /nuvra(?:[_-]?logs?[_-]|-logs\.txt$)/i.test(withoutAsc(filename));

/** A tap goes by less. */
export const mayBeSupportLog = (filename = ''): boolean => /nuvra[_-]?log/i.test(withoutAsc(filename));
