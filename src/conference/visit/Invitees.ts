import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, InviteStatus } from '../../nuvrartc/types';
import { invitedAddress } from './invitedAddress';
import { isSamePerson, plainAddress } from './roomPeople';
import type { VisitHost } from './VisitHost';

export type Invitation =
  | { phase: 'ringing'; since: number }
  | { phase: 'accepted' }
  | { phase: 'refused'; code: number; reason: string }
  | { phase: 'unanswered' };

export const RINGS_FOR_MS = 45_000;
const NO_ANSWER = 408;

interface Room {
  readonly conference: ConferenceCall;
  readonly room: string;
  readonly chat: { note(text: string): void };
  readonly host: VisitHost;
  tellChanged(): void;
}

/** Whom the user has called into the room, and who has not come yet. */
export class Invitees {
  /** By address, as it was invited. */
  readonly invitations = new Map<string, Invitation>();
  /** By address: ways to stop waiting for an answer. */
  private readonly waits = new Map<string, () => void>();
  private owned: Belongings | null = null;

  constructor(private readonly visit: Room) {}

  follow(conference: ConferenceCall, owned: Belongings): void {
    this.owned = owned;
    this.waits.clear();
    for (const address of this.invitations.keys()) this.awaitAnswer(address);
    const told = (status: InviteStatus): void => this.answered(status);
    conference.on('inviteStatus', told);
    owned.add(() => conference.off('inviteStatus', told));
  }

  /** Answers false when the user wants to dial a number without having one: then they are asked for it, and nobody is called. */
  async invite(typed: readonly string[]): Promise<boolean> {
    const { chat, conference, host, room } = this.visit;
    if (typed.length === 0) return true;
    const mayCall = await host.ensurePstnCallerIdCaptured(typed).catch((error: Error) => {
      console.log('[conference] the own number is not known:', error.message);
      return true;
    });
    if (!mayCall) {
      host._openCallerIdForm();
      return false;
    }
    const dialling = { rules: host.getEffectivePstnRules(), defaultDomain: host.state.defaultDomain };
    const addresses = [...new Set(typed.map((one) => invitedAddress(one, dialling)).filter(Boolean))];
    conference.inviteParticipants(addresses);
    for (const address of addresses) {
      if (address === conference.localIdentity.uri) continue;
      chat.note(`${address} was invited`);
      if (!conference.participants.some(({ identity }) => isSamePerson(identity, { uri: address }))) this.ring(address); // else the room only says that they are there
      host.saveParticipant(conference.id, room, address);
      void host.updateContactOnConferenceInvite(address);
    }
    return true;
  }

  /** The room itself has called them. */
  ring(address: string): void {
    this.invitations.set(address, { phase: 'ringing', since: Date.now() });
    this.awaitAnswer(address);
    this.visit.tellChanged();
  }

  /** Whoever may still come is called off. */
  cancel(address: string): void {
    const invitation = this.invitations.get(address);
    if (invitation?.phase === 'ringing' || invitation?.phase === 'accepted')
      this.visit.conference.removeParticipants([address]);
    this.drop(address);
  }

  /** Whoever is in the room is no longer awaited. */
  arrived(address: string): void {
    for (const invited of this.known(address)) this.drop(invited);
  }

  private answered({ code, participant, reason, state }: InviteStatus): void {
    console.log(
      `[conference] inviteStatus event participant=${participant} state=${state} code=${code} reason=${reason}`,
    );
    const settled: Record<string, Invitation> = {
      success: { phase: 'accepted' },
      failed: { phase: 'refused', code, reason },
    };
    const invitation = settled[state];
    if (!invitation) return; // it rings, somewhere on the way
    for (const address of this.known(participant)) {
      if (code === NO_ANSWER) this.giveUp(address);
      else this.settle(address, invitation);
    }
  }

  /** The phone and the room count the same time, and either may be first. */
  private giveUp(address: string): void {
    if (this.invitations.get(address)?.phase === 'unanswered') return;
    this.settle(address, { phase: 'unanswered' });
    this.visit.chat.note(`${address} did not answer`);
  }

  private awaitAnswer(address: string): void {
    const invitation = this.invitations.get(address);
    if (invitation?.phase !== 'ringing' || !this.owned) return;
    this.waits.get(address)?.();
    const left = Math.max(0, invitation.since + RINGS_FOR_MS - Date.now());
    this.waits.set(
      address,
      this.owned.after(left, () => this.giveUp(address)),
    );
  }

  private settle(address: string, invitation: Invitation): void {
    this.waits.get(address)?.();
    this.waits.delete(address);
    this.invitations.set(address, invitation);
    this.visit.tellChanged();
  }

  private drop(address: string): void {
    this.waits.get(address)?.();
    this.waits.delete(address);
    if (this.invitations.delete(address)) this.visit.tellChanged();
  }

  private known(address: string): string[] {
    return [...this.invitations.keys()].filter((invited) => plainAddress(invited) === plainAddress(address));
  }
}
