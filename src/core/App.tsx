import { Component, type ReactNode } from 'react';
import { Belongings } from '../foundation/belongings';
import { fieldsOfPhone } from './fields';
import { Nuvra } from './Nuvra';
import { startUp } from './startup';

/**
 * Where React meets the root. Each account has a root of its own, from the sign-out before it to its own: what comes late
 * changes one that nobody draws any more. All of them share what belongs to the phone.
 */
export class App extends Component {
  readonly ofPhone = fieldsOfPhone();
  /** Listeners and timers that end with the app. */
  readonly owned = new Belongings();
  /** The present root. */
  nuvra = new Nuvra(this);
  private untold: ((root: Nuvra) => void)[] = [];

  /** What comes from outside. While an account is being deleted, its root has ended and there is no other: news wait. */
  tell(news: (root: Nuvra) => void): void {
    if (this.nuvra.unmounted) this.untold.push(news);
    else news(this.nuvra);
  }

  /** For the next account. The present one must have ended. */
  changeRoot(): Nuvra {
    const former = this.nuvra;
    const next = new Nuvra(this, former.state);
    this.nuvra = next;
    former.state = { ...former.state, connection: null }; // from here on it speaks for the next one
    this.setState({});
    const untold = this.untold.splice(0);
    queueMicrotask(() => untold.forEach((news) => this.tell(news))); // once the user stands where the deletion leads
    return next;
  }

  override componentDidMount(): void {
    void startUp(this);
  }

  override componentDidUpdate(): void {
    this.nuvra._react();
  }

  override componentWillUnmount(): void {
    this.nuvra._tearDown();
  }

  override render(): ReactNode {
    return this.nuvra._draw();
  }
}
