import { plainAddress } from './roomPeople';

export type Invitation =
  | { phase: 'ringing'; since: number }
  | { phase: 'accepted' }
  | { phase: 'refused'; code: number; reason: string }
  | { phase: 'unanswered' };

/** Whom the user has called into the room, and who has not come yet. */
export class Invitees {
  /** By address. */
  readonly invitations = new Map<string, Invitation>();

  constructor(private readonly changed: () => void) {}

  /** Whoever is in the room is no longer awaited. */
  arrived(address: string): void {
    for (const invited of this.invitations.keys())
      if (plainAddress(invited) === plainAddress(address)) this.invitations.delete(invited);
    this.changed();
  }
}
