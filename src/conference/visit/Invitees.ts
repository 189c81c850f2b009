import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, InviteStatus } from '../../nuvrartc/types';
import { plainAddress } from './roomPeople';

const ANSWER_WITHIN_MS = 45_000;

export type Invitation =
  | { phase: 'ringing'; since: number }
  | { phase: 'accepted' }
  | { phase: 'refused'; code: number; reason: string }
  | { phase: 'unanswered' };

/** Seconds that somebody still has to answer. */
export const secondsLeft = ({ since }: { since: number }, now: number): number =>
  Math.max(0, Math.ceil((since + ANSWER_WITHIN_MS - now) / 1000));

/** Whom the user has called into the room, and who has not come yet. */
export class Invitees {
  /** By address. */
  readonly invitations = new Map<string, Invitation>();
  private owned: Belongings | null = null;

  constructor(
    private readonly changed: () => void,
    private readonly note: (text: string) => void,
  ) {}

  follow(conference: ConferenceCall, owned: Belongings): void {
    this.owned = owned;
    const heard = (status: InviteStatus): void => this.hear(status);
    conference.on('inviteStatus', heard);
    owned.add(() => conference.off('inviteStatus', heard));
  }

  ring(address: string): void {
    const ringing: Invitation = { phase: 'ringing', since: Date.now() };
    this.invitations.set(address, ringing);
    this.owned?.after(ANSWER_WITHIN_MS, () => {
      if (this.invitations.get(address) !== ringing) return; // they have answered, or were invited once more
      this.invitations.set(address, { phase: 'unanswered' });
      this.note(`${address} did not answer`);
      this.changed();
    });
    this.changed();
  }

  forget(address: string): void {
    if (this.invitations.delete(address)) this.changed();
  }

  /** Whoever is in the room is no longer awaited. */
  arrived(address: string): void {
    for (const invited of this.invitations.keys())
      if (plainAddress(invited) === plainAddress(address)) this.invitations.delete(invited);
    this.changed();
  }

  private hear({ code, participant, reason, state }: InviteStatus): void {
    for (const [address, known] of this.invitations) {
      if (plainAddress(address) !== plainAddress(participant)) continue;
      if (state === 'success') this.invitations.set(address, { phase: 'accepted' });
      else if (state === 'failed')
        this.invitations.set(address, { phase: 'refused', code, reason: reason || 'Failed' });
      else if (known.phase !== 'ringing') this.ring(address);
    }
    this.changed();
  }
}
