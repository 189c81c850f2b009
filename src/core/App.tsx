import { Component, type ReactNode } from 'react';
import { phone } from '../platform/phone';
import { Nuvra } from './Nuvra';

/** Where React meets the root: it lives as long as it is on the screen. */
export class App extends Component {
  readonly nuvra = new Nuvra((drawn) => this.setState({}, drawn));

  override componentDidMount(): void {
    this.nuvra.onInsetsChange(phone.window.insets());
    this.nuvra.owned.add(phone.window.onInsets(this.nuvra.onInsetsChange));
    void this.nuvra._startUp();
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
