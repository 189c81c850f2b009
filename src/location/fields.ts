import { Turns } from '../foundation/turns';
import type { LocationSharingManager } from './LocationSharingManager';

export const locationOfAccount = () => ({
  /** Made when it is first asked for; see `_locationEngine`. */
  _locationRun: null as LocationSharingManager | null,
  /** By address: messages about places leave in their order. */
  _locationTurns: new Turns(),
  /** Once for each connection: the address book may come long after the journal. */
  _blocksHeard: null as Promise<void> | null,
  /** Since when the phone's network was gone, counted in looks at it. */
  _liveShareNetSkips: 0,
});
