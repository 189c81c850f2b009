import { timestampedLog } from '../foundation/log';
import {
  isMeet,
  newEntry,
  persistedShare,
  type PersistedShare,
  sessionOf,
  type ShareEntry,
  type StandIn,
} from './ownShares';
import { sharing } from './sharing';

const RESUME_AFTER_MS = 8000;
const NEXT_AFTER_MS = 1500;

/** Shares go on when the app comes back, under their old ids. */
export const savedShares = sharing({
  /** Without the usual moment's delay: who hides, has arrived or has stopped relies on it, even if the app ends right now. */
  async _persistActiveShares(): Promise<void> {
    if (!this.isLoaded) return; // what was saved before isn't known yet
    const { accountId } = this.host.state;
    const agreed = this.shares.all().filter(({ isAgreed }) => isAgreed);
    const shares = agreed.map((entry) => [keyOf(entry), persistedShare(entry)]);
    await this.handshakes.remember({ shares: Object.fromEntries(shares), standIns: this.standIns });
    await this.host._forceFlushAppState(accountId);
  },

  /** From here on they are listed, and can be stopped. They send nothing until the phone is registered. */
  async _loadShares(account: string): Promise<void> {
    const { shares = {}, standIns = [] } = await this.host._readAppStateNamespace(account, 'location');
    this.standIns.push(...(standIns as StandIn[]));
    for (const share of Object.values(shares as Record<string, PersistedShare>)) {
      const isKnown = this.shares.with(share.uri).some((entry) => isMeet(entry) === isMeet(share));
      if (!share.uri || !(share.expiresAt > Date.now()) || isKnown || (await this._hasEnded(share))) continue;
      // If the app has ended before it was stored, nobody has seen the first position: there will be another one.
      const hasBegun = share.originLocationId !== null && (await this.host._isStored(share.originLocationId));
      const entry = newEntry(
        {
          ...share,
          originPoint: share.originPoint ?? null,
          originLocationId: hasBegun ? share.originLocationId : null,
        },
        { stage: 'saved', isAgreed: true, goOn: () => this._resume(entry) },
      );
      this._addShare(entry);
      if (entry.meetingSessionId)
        this.meetings.expect(entry.meetingSessionId, entry.uri, entry.expiresAt, entry.destination);
    }
    this.isLoaded = true;
    this._sharesChanged();
    // The app has ended before it knew where the user set off, and by now they may be elsewhere: home would be seen.
    for (const entry of this.shares.all())
      if (entry.stage === 'saved' && entry.excludeOriginRadiusMeters > 0 && !entry.originPoint)
        this._stopEntry(entry, 'user');
  },

  /** Another device has stopped it while this one was away. */
  async _hasEnded(share: PersistedShare): Promise<boolean> {
    const session = sessionOf(share);
    if (!session) return false;
    return this.handshakes.endedMeetingSessionIds.has(session) || this.host.hasStoredLocationStop(session);
  },

  /** Once for each sign-in, and one after the other: each of them asks the phone for its position. */
  _loadAndResumeActiveShares(): void {
    if (this.hasResumed) return;
    this.hasResumed = true;
    this.owned.after(RESUME_AFTER_MS, () => this._resumeNext(this.shares.all()));
  },

  _resumeNext([entry, ...others]: ShareEntry[]): void {
    if (!entry) return;
    if (entry.stage !== 'saved' || !entry.life.lasts) return this._resumeNext(others);
    void entry.goOn();
    this.owned.after(NEXT_AFTER_MS, () => this._resumeNext(others));
  },

  async _resume(entry: ShareEntry): Promise<void> {
    if (!(await this._passGates(entry))) return;
    const { expiresAt, uri } = entry;
    timestampedLog(
      '[location] the share with',
      uri,
      'goes on for',
      Math.round((expiresAt - Date.now()) / 60_000),
      'min',
    );
    void this._run(entry);
  },
});

const keyOf = (entry: ShareEntry): string => entry.originLocationId ?? `${entry.uri}:${entry.kind}`;
