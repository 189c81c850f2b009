/** Lets the user's shares walk by themselves, for whoever tests them at a desk. One walk for each contact. */
export interface LocationSimulator {
  /** To the meeting point. */
  start(uri: string): void;
  /** Away, and back again. */
  startUntilReturn(uri: string): void;
  startRandomWalk(uri: string): void;
  stop(uri: string): void;
  stopAll(): void;
  isSimulating(uri: string): boolean;
}
