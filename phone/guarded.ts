import type { Run } from './Run';

/** The app's own function, as the phone may call it: silent once the run is over, its errors are the app's. */
export function guarded<Values extends unknown[]>(
  run: Pick<Run, 'over' | 'reportError'>,
  call: ((...values: Values) => void) | undefined,
): (...values: Values) => void {
  return (...values) => {
    if (run.over.aborted) return;
    try {
      call?.(...values);
    } catch (error) {
      run.reportError(error);
    }
  };
}
