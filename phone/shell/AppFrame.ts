import { lend, type Realm } from '../lend';
import type { LentFacilities, PhoneBody } from '../PhoneBody';
import type { Run } from '../Run';

type Emit = (name: string, payload?: unknown) => void;

/** The window in which the app runs. Runs come and go in it, while the phone stays on. */
export class AppFrame {
  /** Stays where it is on the page: a frame that is moved loads anew. */
  readonly place = document.createElement('div');
  private run = new AbortController();

  open(): void {
    this.close();
    const frame = document.createElement('iframe');
    frame.title = 'Nuvra';
    frame.allow = 'camera; microphone; display-capture; autoplay; clipboard-write';
    frame.src = `/app.html${location.search}`;
    this.place.replaceChildren(frame);
  }

  close(): void {
    this.run.abort(); // first: nothing that the app began may go on
    this.place.replaceChildren();
  }

  /** Lends the phone to the page in the frame. One that reloads itself starts a new run. */
  startRun(body: PhoneBody, app: Realm, emit: Emit): LentFacilities {
    this.run.abort();
    const ending = new AbortController();
    const over = ending.signal;
    this.run = ending;
    app.addEventListener('pagehide', () => ending.abort());
    const run: Run = {
      over,
      reportError: (error) => app.reportError(lend(error, app, over)),
      emit: (name, payload) => emit(name, lend(payload, app, over)),
      close: () => this.close(),
    };
    return lend(body.facilities(run), app, over);
  }
}
