import type { Network, NetworkState, PhoneSocket, SocketEvents } from '../../src/platform/network';
import { Listeners } from '../Listeners';
import type { Connection } from '../PhoneView';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

const ADDRESSES: Record<Connection, string | null> = { wifi: '192.168.1.23', cellular: '10.64.3.7', none: null };
const LOST = { code: 1006, reason: 'The network is gone' };

/** The phone's way out: everything that leaves it hangs on this switch. */
export class NetworkSwitch {
  private readonly states = new Listeners<NetworkState>();
  private upTo = new AbortController();
  constructor(
    private readonly screen: Screen,
    private readonly openWebSocket: (url: string) => WebSocket,
  ) {}

  /** Aborted when the present connection goes. */
  get online(): AbortSignal {
    return this.upTo.signal;
  }

  connect(connection: Connection): void {
    if (connection === this.screen.view.connection) return;
    this.screen.change({ connection });
    this.upTo.abort();
    if (connection !== 'none') this.upTo = new AbortController();
    this.states.tell(this.state());
  }

  facility(run: Run): Network {
    return {
      state: () => this.state(),
      onState: (changed) => {
        const subscription = this.states.add(run, changed);
        changed(this.state());
        return subscription;
      },
      openSocket: (url, events) => this.openSocket(url, events, run),
    };
  }

  private state(): NetworkState {
    const { connection } = this.screen.view;
    const connected = connection !== 'none';
    return { type: connection, connected, internetReachable: connected, ipAddress: ADDRESSES[connection] };
  }

  private openSocket(url: string, events: SocketEvents, run: Run): PhoneSocket {
    const gone = AbortSignal.any([run.over, this.online]);
    const tell = (say: () => void): void => {
      try {
        say();
      } catch (error) {
        run.reportError(error);
      }
    };
    if (gone.aborted) {
      queueMicrotask(() => tell(() => events.close?.(LOST)));
      return { send: () => undefined, close: () => undefined };
    }
    const socket = this.openWebSocket(url);
    const end = (event: { code: number; reason: string }): void => {
      gone.removeEventListener('abort', cut);
      socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
      tell(() => events.close?.(event));
    };
    const cut = (): void => {
      socket.close();
      end(LOST);
    };
    gone.addEventListener('abort', cut);
    socket.onopen = () => tell(() => events.open?.());
    socket.onmessage = ({ data }) => tell(() => events.message?.(String(data)));
    socket.onerror = () => tell(() => events.error?.(`No connection to ${url}`));
    socket.onclose = ({ code, reason }) => end({ code, reason });
    return { send: (text) => socket.send(text), close: () => socket.close() };
  }
}
