import type { Network, NetworkState, PhoneSocket, SocketEvents } from '../../src/platform/network';
import { guarded } from '../guarded';
import { Listeners } from '../Listeners';
import type { Connection } from '../PhoneView';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

/** Nobody reaches a phone there. */
const CELLULAR_ADDRESS = '10.64.3.7';
const lost = { code: 1006, reason: 'The network is gone' };

/** The phone's way out: everything that leaves it hangs on this switch. */
export class NetworkSwitch {
  private readonly states = new Listeners<NetworkState>();
  private connected = new AbortController();

  constructor(
    private readonly screen: Screen,
    private readonly openWebSocket: (url: string) => WebSocket,
    private readonly lanAddress: string,
  ) {}

  /** Aborted when the network goes: what is on its way then is lost. */
  get online(): AbortSignal {
    return this.connected.signal;
  }

  connect(connection: Connection): void {
    if (connection === this.screen.view.connection) return;
    this.screen.change({ connection });
    if (connection === 'none') this.connected.abort(new Error('No network'));
    else if (this.online.aborted) this.connected = new AbortController();
    this.states.tell(this.state());
  }

  facility(run: Run): Network {
    return {
      state: () => this.state(),
      onState: (changed) => {
        const subscription = this.states.add(run, changed);
        guarded(run, changed)(this.state());
        return subscription;
      },
      openSocket: (url, events) => this.openSocket(url, events, run),
    };
  }

  state(): NetworkState {
    const { connection } = this.screen.view;
    const connected = connection !== 'none';
    const addresses = { wifi: this.lanAddress, cellular: CELLULAR_ADDRESS, none: null };
    return { type: connection, connected, internetReachable: connected, ipAddress: addresses[connection] };
  }

  openSocket(url: string, events: SocketEvents, run: Pick<Run, 'over' | 'reportError'>): PhoneSocket {
    const socket = this.online.aborted ? null : this.openWebSocket(url);
    const open = new AbortController();
    const end = (event: { code: number; reason: string }): void => {
      if (open.signal.aborted) return;
      open.abort();
      guarded(run, events.close)(event);
    };
    const cut = (): void => {
      socket?.close();
      end(lost);
    };
    if (!socket) {
      queueMicrotask(cut); // as a socket does: never before its owner holds it
      return { send: () => undefined, close: cut };
    }
    const hear =
      <Event>(listener: ((event: Event) => void) | undefined) =>
      (event: Event): void => {
        if (!open.signal.aborted) guarded(run, listener)(event);
      };
    for (const gone of [run.over, this.online]) gone.addEventListener('abort', cut, { signal: open.signal });
    socket.onopen = () => hear(events.open)(undefined);
    socket.onmessage = ({ data }) => hear(events.message)(String(data));
    socket.onerror = () => hear(events.error)(`No connection to ${url}`);
    socket.onclose = ({ code, reason }) => end({ code, reason });
    return { send: (text) => socket.send(text), close: () => socket.close() };
  }
}
