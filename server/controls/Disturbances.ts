/*
 * Decides whether something on its way passes, is lost, passes twice or waits, by wishes added
 * beforehand. Each kind of traffic has its own list, from which the oldest fitting wish is taken
 * and counted down. Messages, pushes and invites share one switch that runs the given callback,
 * while book and picture requests only learn what to answer. Waiting callbacks lie in one set,
 * where a timer or `calmDown` releases them, whichever comes first.
 */
import type { Timers } from '../Timers';
import type {
  BookDisturbance,
  BookRequest,
  HttpDisturbance,
  MessageDisturbance,
  PictureDisturbance,
  RequestDisturbance,
  RingDisturbance,
  RegistrationDisturbance,
} from './ServerControls';

/** What is to go wrong, as tests asked for it. Without their wishes everything passes. */
export class Disturbances {
  readonly registrations = new Wishes<RegistrationDisturbance>();
  readonly messages = new Wishes<MessageDisturbance>();
  readonly http = new Wishes<HttpDisturbance>();
  readonly requests = new Wishes<RequestDisturbance>();
  readonly books = new Wishes<BookDisturbance>();
  readonly pictures = new Wishes<PictureDisturbance>();
  readonly pushes = new Wishes<RingDisturbance>();
  readonly invites = new Wishes<RingDisturbance>();
  private readonly held = new Set<() => void>();

  constructor(private readonly timers: Timers) {}

  passMessage(on: 'sending' | 'delivery', message: { sender: string; content_type: string }, pass: () => void): void {
    // A field that the wish leaves out is compared with the message's own value, so it fits any. A
    // wish without `on` leaves sending alone.
    const wish = this.messages.take(
      (one) =>
        (one.on ?? 'delivery') === on &&
        (one.sender ?? message.sender) === message.sender &&
        (one.contentType ?? message.content_type) === message.content_type,
    );
    this.pass(wish, pass);
  }

  passPush(account: string, pass: () => void): void {
    this.pass(
      this.pushes.take((one) => (one.account ?? account) === account),
      pass,
    );
  }

  passInvite(account: string, pass: () => void): void {
    this.pass(
      this.invites.take((one) => (one.account ?? account) === account),
      pass,
    );
  }

  /**
   * The 410 comes through `has`, which uses nothing up. With one "empty" wish of times 1, a
   * request with since 5 gets the 410, and the next one with since null takes the wish and gets
   * "empty".
   */
  book(account: string, request: BookRequest, since: number | null): BookDisturbance['what'] | null {
    const isMeant = (one: BookDisturbance): boolean => one.request === request && (one.account ?? account) === account;
    const isAnotherBook = ({ what }: BookDisturbance): boolean => what === 'empty' || what === 'groups only';
    // Whoever asks for changes first has to learn that this is another book than the one that they know.
    if (since !== null && this.books.has((one) => isMeant(one) && isAnotherBook(one))) return '410 Unknown version';
    return this.books.take(isMeant)?.what ?? null;
  }

  pictureCode(account: string): PictureDisturbance['pictureCode'] | null {
    return this.pictures.take((one) => (one.account ?? account) === account)?.pictureCode ?? null;
  }

  private pass(wish: Pick<MessageDisturbance, 'what'> | undefined, pass: () => void): void {
    if (wish?.what === 'drop') return;
    if (typeof wish?.what === 'object') return this.hold(wish.what.delayMs, pass);
    pass();
    if (wish?.what === 'repeat') pass();
  }

  /** For a while, or until everything calms down. */
  hold(delayMs: number, pass: () => void): void {
    const go = (): void => {
      // The first of timer and `calmDown` removes the entry and passes; the other finds it gone,
      // so nothing passes twice.
      if (this.held.delete(go)) pass();
    };
    this.held.add(go);
    this.timers.later(delayMs, go);
  }

  calmDown(): void {
    // Wishes go first, or a released callback that asks for its next pass could be caught by one
    // of them again.
    for (const wishes of [
      this.registrations,
      this.messages,
      this.http,
      this.requests,
      this.books,
      this.pictures,
      this.pushes,
      this.invites,
    ])
      wishes.forget();
    for (const go of this.held) go();
  }
}

class Wishes<Wish extends { times?: number }> {
  private open: Wish[] = [];

  add(wish: Wish): void {
    // A copy, because `take` counts `times` down in place.
    this.open.push({ ...wish });
  }

  /** The oldest wish that fits, used up once more. */
  take(fits: (wish: Wish) => boolean): Wish | undefined {
    const wish = this.open.find(fits);
    if (wish?.times !== undefined) {
      // From times 2 the first take leaves 1, and the second reaches 0 and removes the wish. One
      // without times stays until `forget`, ahead of newer ones that fit the same.
      wish.times -= 1;
      if (wish.times <= 0) this.open = this.open.filter((one) => one !== wish);
    }
    return wish;
  }

  has(fits: (wish: Wish) => boolean): boolean {
    return this.open.some(fits);
  }

  forget(): void {
    this.open = [];
  }
}
