import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { USER_AGENT } from '../../foundation/deviceTexts';
import { timestampedLog } from '../../foundation/log';
import { objectSerial } from '../../foundation/objectSerial';
import { createConnection } from '../../nuvrartc';
import type { AnyCall, Connection, ConnectionState } from '../../nuvrartc/types';

/** The one connection to the server. It outlives the accounts that are registered over it, one at a time. */
export const connecting = operations({
  /** A connection that is there stays, unless it is to be replaced. */
  connectToNuvraServer(replace = false, caller = 'unknown'): void {
    if (this.unmounted || (this.state.connection && !replace)) return;
    this._leaveServer('connection replaced');
    console.log('connectToNuvraServer', this.state.wsUrl, caller);
    let connection: Connection;
    try {
      connection = createConnection({ server: this.state.wsUrl, userAgent: USER_AGENT });
    } catch (error) {
      return this.showRegisterFailure((error as Error).message);
    }
    timestampedLog('[wss]', objectSerial(connection), 'was opened');
    const { app } = this;
    connection.on('stateChanged', (old, state) => app.tell((root) => root.connectionStateChanged(old, state)));
    connection.on('publicKey', (answer) => app.tell((root) => void root.publicKeyReceived(answer)));
    this._connectedUrl = this.state.wsUrl;
    this.setState({ connection });
  },

  connectionStateChanged(old: ConnectionState | null, state: ConnectionState): void {
    if (this.unmounted) return;
    if (old) timestampedLog('[wss]', objectSerial(this.state.connection), 'state changed:', old, '->', state);
    if (state === 'ready') serverReached(this);
    else if (state === 'disconnected') serverLost(this);
    else if (state === 'closed') this._leaveServer('connection closed');
  },

  _confirmOpenChat(reason: string): void {
    const { appState, selectedContact } = this.state;
    if (appState === 'active' && selectedContact) void this.confirmRead(selectedContact.uri, reason);
  },

  /** Also when somebody else has closed it. Nothing of the old connection reaches the next one. */
  _leaveServer(reason: string): void {
    const { connection } = this.state;
    if (!connection) return;
    this._watchLostRoom();
    timestampedLog('[wss]', objectSerial(connection), 'will close');
    this.setState({ account: null, connection: null });
    connection.removeAllListeners();
    connection.close();
    forgetSync(this, reason);
  },

  /** Makes sure that the account is on its way to the server: a call is to come, or the user is back. */
  respawnConnection(reason?: string): void {
    const { account, accountId, accountVerified, connection, password } = this.state;
    console.log('respawnConnection', reason);
    if (!connection) timestampedLog('[wss] does not exist');
    else if (!connection.state) timestampedLog('[wss] is waiting for connection...');
    else connection.reconnect();
    if (accountId && accountVerified && !account) this.handleRegistration(accountId, password, 'respawnConnection');
  },

  /** For good: the root goes. */
  closeConnection(reason = 'unmount'): void {
    timestampedLog('[wss] closeConnection:', reason);
    this._endSwitch();
    this._leaveTestConnection();
    this._leaveServer(reason);
  },
});

function keepOrHangUp(root: Nuvra, call: AnyCall): void {
  const { connectionState: pc, iceConnectionState: ice } = call._pc ?? {};
  const isHealthy = ice === 'connected' || ice === 'completed' || pc === 'connected';
  if (!isHealthy) return root.hangupCall(call.id, 'outgoing_connection_failed');
  timestampedLog(
    `[wss] disconnected but PeerConnection is healthy (ice=${ice}, pc=${pc})`,
    '— the call stays up while nuvrartc reconnects the WebSocket',
  );
  root._watchLostRoom();
}

/** What the server was asked for does not come any more. */
function forgetSync(root: Nuvra, reason: string): void {
  root.syncRequested = false;
  root._blocksHeard = null;
  root._abMarkGroupsStale(reason);
}

function serverReached(root: Nuvra): void {
  root._notificationCenter?.removeNotification();
  root.updateLoading(null, 'ready');
  const { accountId, accountVerified, password } = root.state;
  if (accountVerified || root.signIn) {
    timestampedLog('[wss]', objectSerial(root.state.connection), 'handle registration for', accountId);
    root.processRegistration(accountId, password);
    root.callKeeper?.setAvailable(true);
  }
  root._confirmOpenChat('ready');
}

/** The library connects again by itself. */
function serverLost(root: Nuvra): void {
  forgetSync(root, 'connection lost');
  root._stopRegistrationWatch();
  root._cancelRegistrationRetry('[wss] disconnected');
  const { currentCall, registrationKeepalive } = root.state;
  if (currentCall?.direction === 'outgoing') keepOrHangUp(root, currentCall);
  root._holdIncomingCalls();
  root.setState({ registrationState: 'failed' });
  if (root.currentRoute === '/login' && registrationKeepalive) root.changeRoute('/ready', 'websocket disconnected');
}
