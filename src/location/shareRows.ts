import { timestampedLog } from '../foundation/log';
import { isHeld, isMeet, type ShareEntry } from './ownShares';
import { sharing } from './sharing';
import type { ActiveShareRow, LiveTypes, RemoteShareMirror } from './state';

/** Names a share before its first position has left, too. */
export const rowIdOf = (entry: ShareEntry): string =>
  entry.originLocationId ?? entry.meetingSessionId ?? `${entry.uri}:${isMeet(entry) ? 'meeting' : 'location'}`;

/** What runs now, for whoever shows it. */
export const shareRows = sharing({
  getActiveSharesRowsForModal(): readonly ActiveShareRow[] {
    return this.host.state.shareRows;
  },

  /** After every start, pause and end of a share: all of that is drawn from here, and goes on after a restart. */
  _sharesChanged(): void {
    const own = this.shares.all();
    const shareRows: ActiveShareRow[] = [
      ...own.map((entry) => this._rowOf(entry)),
      ...[...this._activeRemoteShares.values()].map(rowOfMirror),
    ];
    this.host.setState({
      shareRows,
      activeLocationShares: Object.fromEntries(own.map(({ expiresAt, uri }) => [uri, expiresAt])),
      activeRemoteSharesByUri: Object.fromEntries(
        [...this._activeRemoteShares.values()].map((mirror) => [mirror.peerUri, mirror]),
      ),
    });
    const { show, uri } = this.host.state.shareDialog;
    if (show && uri) this._changeDialog({ liveTypes: this.getStartableLiveTypes(uri) });
    void this._persistActiveShares();
  },

  _rowOf(entry: ShareEntry): ActiveShareRow {
    const { expiresAt, isAgreed, kind, uri } = entry;
    return {
      uri,
      sessionId: rowIdOf(entry),
      type: isMeet(entry) ? 'meet' : 'share',
      expiresAt,
      owned: true,
      paused: isHeld(entry),
      kind: isAgreed ? kind : null,
      isSimulated: this.sim.isSimulating(uri),
    };
  },

  _clearRemoteShare(session: string): void {
    if (this._activeRemoteShares.delete(session)) this._sharesChanged();
  },

  /** What can't be started once more, for a meeting that waits for its answer runs as well. */
  getStartableLiveTypes(uri: string): LiveTypes {
    const rows = this.host.state.shareRows.filter((row) => row.uri === uri && row.kind !== null);
    const mirrors = this.host.state.shareRows.filter((row) => row.uri === uri && !row.owned);
    const running = [...rows, ...mirrors];
    return { meet: running.some(({ type }) => type === 'meet'), share: running.some(({ type }) => type === 'share') };
  },

  isPlainShareLiveForUri(uri: string): boolean {
    return this.getStartableLiveTypes(uri).share;
  },

  /** Whether the track in this bubble is one that the user still feeds, from any device. */
  hasStoppableSessionForBubble(uri: string, sessionId: string, meet: boolean): boolean {
    if (!uri || !sessionId) return false;
    if (this.shares.findByOrigin(uri, sessionId)) return true;
    const mirror = this._activeRemoteShares.get(sessionId);
    return mirror?.peerUri === uri && (mirror.role !== 'plain') === meet;
  },

  _dumpActiveShareSessions(): void {
    const { shareRows } = this.host.state;
    timestampedLog('[location] [sessions]', shareRows.length, 'active');
    for (const { expiresAt, owned, sessionId, type, uri } of shareRows) {
      const until = expiresAt === null ? '-' : new Date(expiresAt).toISOString();
      timestampedLog(
        '[location] [sessions]',
        sessionId.slice(0, 8),
        `peer=${uri}`,
        type,
        `owned=${owned}`,
        `until=${until}`,
      );
    }
  },
});

const rowOfMirror = ({ originMid, peerUri, role }: RemoteShareMirror): ActiveShareRow => ({
  uri: peerUri,
  sessionId: originMid,
  type: role === 'plain' ? 'share' : 'meet',
  expiresAt: null,
  owned: false,
  paused: false,
  kind: null,
  isSimulated: false,
});
