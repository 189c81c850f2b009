import type { PhoneSocket } from '../platform/network';
import { phone } from '../platform/phone';
import type { AddressBook } from './AddressBook';
import type { ConnectionState } from './types';
import {
  type Answer,
  type Arguments,
  type Event,
  isTooLong,
  parseServerFrame,
  type RequestKind,
  type Results,
  readResults,
  writeRequest,
} from './wire';

const OPEN_WITHIN_MS = 15_000;
const ANSWER_WITHIN_MS = 15_000;
/** Much to carry: on a slow line a page of the journal takes its time. */
const PAGE_WITHIN_MS = 60_000;
const patience = (kind: RequestKind): number =>
  kind === 'account-sync-conversations' ? PAGE_WITHIN_MS : ANSWER_WITHIN_MS;

/** Nobody knows whether the server did what it was asked: it said nothing in time, or the socket was lost. */
export class NoAnswer extends Error {}

/** About the moment, and not about what was asked: who asks has to register first, others were quicker, it was too much. */
const notNow = new Set([401, 408, 409, 425, 429]);
const NOT_IMPLEMENTED = 501;

/** The server would only refuse it again. Whatever else has failed is worth another try. An HTTP status may be given, too. */
export function isFinal(refusal: Error | number): boolean {
  if (refusal instanceof NoAnswer) return false;
  const code = typeof refusal === 'number' ? refusal : Number(/^\d{3}\b/.exec(refusal.message)?.[0]);
  return code === NOT_IMPLEMENTED || (code >= 400 && code < 500 && !notNow.has(code));
}

interface Question {
  answered(answer: Answer): void;
  failed(error: Error): void;
  limit: number;
}

/** The way to the server, whichever socket it takes at present. Without one, questions fail with `NoAnswer`. */
export interface Server {
  readonly state: ConnectionState | null;
  /** The phone's push token until the server has it: the app hands it over once, to whichever account it has then. */
  _unsentToken: DeviceToken | null;
  readonly addressbook: AddressBook;
  _ask: Link['ask'];
}

export type DeviceToken = Omit<Arguments['account-set-device-token'], 'account'>;

interface LinkEvents {
  opened(): void;
  event(event: Event): void;
  lost(): void;
}

/** One socket to the server, from the first try to open it until it is lost or closed. */
export class Link {
  readonly #events: LinkEvents;
  readonly #questions = new Map<string, Question>();
  #transactions = 0;
  #socket: PhoneSocket | null = null;
  #limit: number | null = null;
  #over = false;

  constructor(events: LinkEvents) {
    this.#events = events;
  }

  open(url: string): void {
    if (this.#over) return;
    this.#limit = phone.timers.after(OPEN_WITHIN_MS, () => this.#lose());
    try {
      this.#socket = phone.network.openSocket(url, {
        open: () => this.#opened(),
        message: (frame) => this.#received(frame),
        error: () => this.#lose(),
        close: () => this.#lose(),
      });
    } catch {
      this.#lose(); // an address that no socket takes
    }
  }

  /** Exactly one of `answered` and `failed` is called, once. */
  ask<Kind extends RequestKind>(
    kind: Kind,
    values: Arguments[Kind],
    answered: (results: Results[Kind]) => void,
    failed: (error: Error) => void,
    withinMs = patience(kind),
  ): void {
    const transaction = String(++this.#transactions);
    const frame = writeRequest(kind, transaction, values);
    if (isTooLong(frame)) return queueMicrotask(() => failed(new Error('413 Too large')));
    this.#questions.set(transaction, {
      answered: (answer) => {
        let results: Results[Kind];
        try {
          results = readResults(kind, answer);
        } catch (error) {
          return failed(error as Error);
        }
        answered(results);
      },
      failed,
      limit: phone.timers.after(withinMs, () => {
        this.#questions.delete(transaction);
        failed(new NoAnswer('No answer from the server'));
      }),
    });
    this.#socket?.send(frame);
  }

  close(): void {
    if (this.#end()) this.#failQuestions('Connection closed');
  }

  #opened(): void {
    if (this.#over) return;
    phone.timers.cancel(this.#limit);
    this.#events.opened();
  }

  #received(frame: string): void {
    if (this.#over) return;
    const received = parseServerFrame(frame);
    if (received === null) return;
    if (received.event !== null) return this.#events.event(received);

    const question = this.#questions.get(received.transaction);
    if (!question) return; // it came too late
    this.#questions.delete(received.transaction);
    phone.timers.cancel(question.limit);
    if (received.error === null) question.answered(received);
    else question.failed(new Error(received.error));
  }

  #lose(): void {
    if (!this.#end()) return;
    this.#events.lost(); // first, so that whoever asked finds the connection's new state
    this.#failQuestions('Connection lost');
  }

  #end(): boolean {
    if (this.#over) return false;
    this.#over = true;
    phone.timers.cancel(this.#limit);
    this.#socket?.close();
    return true;
  }

  #failQuestions(why: string): void {
    const questions = [...this.#questions.values()];
    this.#questions.clear();
    for (const question of questions) {
      phone.timers.cancel(question.limit);
      question.failed(new NoAnswer(why));
    }
  }
}
