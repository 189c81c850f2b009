import type { Belongings } from '../../foundation/belongings';
import { isAtTelephone } from '../../conference/visit/roomPeople';
import { withEach } from '../../conference/visit/withEach';
import type { ConferenceCall, Participant } from '../../nuvrartc/types';

/** Everybody else who has a feed of their own, bridges too, in the order in which the screen shows them. */
export class People {
  list: readonly Participant[] = [];

  constructor(
    conference: ConferenceCall,
    owned: Belongings,
    private readonly changed: () => void,
  ) {
    withEach(conference, owned, (participant) => {
      if (isAtTelephone(participant)) {
        participant.on('muteChanged', changed).on('radioPttChanged', changed);
        changed();
        return () => {
          participant.off('muteChanged', changed).off('radioPttChanged', changed);
          changed();
        };
      }
      this.show([...this.list, participant]);
      participant.on('stateChanged', changed).on('muteChanged', changed).on('streamAdded', changed);
      return () => {
        participant.off('stateChanged', changed).off('muteChanged', changed).off('streamAdded', changed);
        this.show(this.list.filter((one) => one !== participant));
      };
    });
  }

  find(id: string): Participant | null {
    return this.list.find((one) => one.id === id) ?? null;
  }

  bringForward(id: string): void {
    const chosen = this.find(id);
    if (chosen) this.show([chosen, ...this.list.filter((one) => one !== chosen)]);
  }

  private show(list: readonly Participant[]): void {
    this.list = list;
    this.changed();
  }
}
