import { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, Participant } from '../../nuvrartc/types';
import { isAtTelephone } from './roomPeople';
import { withEach } from './withEach';

/** A feed that hangs often goes on when it begins anew. */
const ASK_AGAIN_AFTER_MS = 300;

/** By participant id. */
export type PictureChoice = 'all' | 'none' | ReadonlySet<string>;

/** Has the room send the pictures that the user looks at, and no others. */
export class ReceivedPictures {
  private choice: PictureChoice = 'none';
  private people: readonly Participant[] = [];
  private owned = new Belongings();

  follow(conference: ConferenceCall, owned: Belongings): void {
    this.owned = owned;
    withEach(conference, owned, (participant) => {
      if (isAtTelephone(participant)) return;
      this.people = [...this.people, participant];
      const changed = (_before: unknown, state: Participant['state']): void => {
        // A new feed brings everything, whatever was asked of the one before.
        if (state === 'established') this.ask(participant, true);
      };
      participant.on('stateChanged', changed);
      if (participant.state === 'established') this.ask(participant, true);
      return () => {
        participant.off('stateChanged', changed);
        this.people = this.people.filter((one) => one !== participant);
      };
    });
  }

  choose(choice: PictureChoice): void {
    this.choice = choice;
    for (const participant of this.people) if (participant.state === 'established') this.ask(participant, false);
  }

  includes({ id }: Pick<Participant, 'id'>): boolean {
    return typeof this.choice === 'string' ? this.choice === 'all' : this.choice.has(id);
  }

  askAgain(id: string): void {
    const participant = this.people.find((one) => one.id === id);
    if (!participant || participant.videoPaused) return;
    console.log('[conference] [media] stall recovery — pause/resume video for', participant.identity.uri);
    participant.pauseVideo();
    this.owned.after(ASK_AGAIN_AFTER_MS, () => {
      if (this.people.includes(participant)) this.ask(participant, false);
    });
  }

  private ask(participant: Participant, isNew: boolean): void {
    if (this.includes(participant)) {
      if (participant.videoPaused) participant.resumeVideo();
    } else if (isNew || !participant.videoPaused) participant.pauseVideo();
  }
}
