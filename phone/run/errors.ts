import type { ErrorHandler, Errors, MarkedError } from '../../src/platform/errors';

export interface Uncaught extends Errors {
  /** For whoever notices them. */
  report(error: unknown, hasLeftNoApp: boolean): void;
  reportRejection(reason: unknown): void;
}

/** `crash` closes the app, which the phone notes down. After any other error the app goes on. */
export function uncaughtErrors(crash: () => void): Uncaught {
  let handler: ErrorHandler = (_error, isFatal) => {
    if (isFatal) crash();
  };
  let rejected = (_reason: unknown): void => undefined;
  return {
    handler: () => handler,
    setHandler(given) {
      handler = given;
    },
    onRejection(given) {
      rejected = given;
    },
    report: (error, hasLeftNoApp) => handler(error, hasLeftNoApp || (error as MarkedError | null)?.isFatal === true),
    reportRejection: (reason) => rejected(reason),
  };
}

/** Of the page in which the app runs. */
export function errorsOfPage(crash: () => void, place: () => Element | null): Errors {
  const uncaught = uncaughtErrors(crash);
  window.addEventListener('error', ({ error }) => {
    // What the browser only remarks on comes without one. An error while drawing has emptied the page by now.
    if (error) uncaught.report(error, place()?.childElementCount === 0);
  });
  window.addEventListener('unhandledrejection', ({ reason }) => uncaught.reportRejection(reason));
  return uncaught;
}
