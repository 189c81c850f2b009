import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import { objectSerial } from '../../foundation/objectSerial';
import { createConnection } from '../../nuvrartc';
import type { ConnectionState } from '../../nuvrartc/types';

/** Tells the sign-in screen whether the server of another domain can be reached. */
export const testConnection = operations({
  testConnectionToNuvraServer(url: string): void {
    this._leaveTestConnection();
    try {
      const connection = createConnection({ server: url });
      timestampedLog('[wss]', objectSerial(connection), 'was opened');
      const { app } = this;
      connection.on('stateChanged', (old, state) => app.tell((root) => root.testConnectionStateChanged(old, state)));
      this.setState({ testConnection: connection });
    } catch {
      this.setState({ NuvraServerDiscoveryResult: 'error', NuvraServerDiscovery: false });
    }
  },

  testConnectionStateChanged(_old: ConnectionState | null, state: ConnectionState): void {
    if (this.unmounted || state === 'connecting') return;
    const { testConnectionUrl } = this.state;
    const texts = {
      ready: 'Server connection successful',
      closed: `Server connection failed:${testConnectionUrl}`,
      disconnected: `Server connection failed ${testConnectionUrl}`,
    };
    this._leaveTestConnection();
    this.setState({
      NuvraServerStatus: texts[state],
      NuvraServerDiscoveryResult: state,
      NuvraServerDiscovery: false,
    });
  },

  _leaveTestConnection(): void {
    const { testConnection: connection } = this.state;
    if (!connection) return;
    this.setState({ testConnection: null });
    connection.removeAllListeners();
    connection.close();
  },
});
