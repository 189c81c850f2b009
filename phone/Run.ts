/** One run of the app, from its start until it is closed, killed or reloaded. */
export interface Run {
  readonly over: AbortSignal;
  /** For errors that the app's own listeners throw: they are the app's, and must not stop the phone. */
  reportError(error: unknown): void;
  /** Puts an event of the phone's native modules on the run's event bus. */
  emit(name: string, payload?: unknown): void;
  /** Ends the run: the app leaves, or the phone closes it. */
  close(): void;
}
