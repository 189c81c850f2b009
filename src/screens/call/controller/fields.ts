import { Belongings } from '../../../foundation/belongings';
import type { CallProps } from './CallProps';

/** What the controller remembers beside its state: nothing here is drawn. */
export const controllerFields = ({ call }: Pick<CallProps, 'call'>) => ({
  /** Stays when the root has dropped it: the screen still tells how it ended. */
  call,
  /** Listeners and timers that end with the controller. */
  owned: new Belongings(),
  /** The call was placed, or given up: nothing more is done for its start. */
  _isStartOver: false,
  /** Stops listening to the call. */
  _detach: null as (() => void) | null,
  /** The last question for the own camera: a picture that comes for an earlier one is not wanted any more. */
  _cameraFor: null as object | null,
  /** Stops the wait for the answer to an offered picture. */
  _cancelUpgradeTimer: null as (() => void) | null,
});
