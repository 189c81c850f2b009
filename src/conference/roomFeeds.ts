import type { ConferenceCall, Participant } from '../nuvrartc/types';

/**
 * Brings everybody's sound and picture for as long as the conference lasts, whatever the user looks at meanwhile. People at
 * telephones have none of their own: the bridge carries their sound.
 */
export function followFeeds(conference: ConferenceCall): void {
  const attach = (participant: Participant): void => {
    if (participant.type !== 'sip') participant.attach();
  };
  conference.on('participantJoined', attach);
  conference.on('participantLeft', (participant) => participant.detach(true));
  conference.on('stateChanged', (_before, state) => {
    if (state === 'accepted') for (const participant of conference.participants) attach(participant);
  });
}
