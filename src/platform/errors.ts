export type ErrorHandler = (error: unknown, isFatal: boolean) => void;

/** Errors of the app that nobody caught, also in timers and listeners. */
export interface Errors {
  /** The one in force: at first the phone's own, which closes the app after a fatal error. */
  handler(): ErrorHandler;
  setHandler(handler: ErrorHandler): void;
  /** For promises that failed while nobody listened. */
  onRejection(handler: (reason: unknown) => void): void;
}

/** The phone's own handler closes the app after an error that is marked so. */
export interface MarkedError extends Error {
  isFatal?: boolean;
}
