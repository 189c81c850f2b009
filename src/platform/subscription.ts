/** What every listener of the phone answers: the way to stop listening. */
export interface Subscription {
  remove(): void;
}
