import { Component, type ReactNode } from 'react';
import { fieldsOfPhone } from './fields';
import { Nuvra } from './Nuvra';
import { startUp } from './startup';

/**
 * Where React meets the root. Each account has a root of its own, from the sign-out before it to its own: what comes late
 * changes one that nobody draws any more. All of them share what belongs to the phone.
 */
export class App extends Component {
  readonly ofPhone = fieldsOfPhone();
  nuvra = new Nuvra(this);

  /** For the next account. The present one must have ended. */
  changeRoot(): Nuvra {
    const former = this.nuvra;
    this.nuvra = new Nuvra(this, former.state);
    former.state = { ...former.state, connection: null }; // from here on it speaks for the next one
    this.setState({});
    return this.nuvra;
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
