import { useEffect, useReducer } from 'react';
import type { ConferenceCall, Participant } from '../../nuvrartc/types';

/** Everybody else in the room who is seen or heard, drawn anew whenever one of them changes. */
export function usePeople(call: ConferenceCall): Participant[] {
  const [, redraw] = useReducer((drawn: number) => drawn + 1, 0);
  useEffect(() => {
    const follow = (participant: Participant): void => {
      participant.on('stateChanged', redraw).on('streamAdded', redraw).on('muteChanged', redraw);
    };
    const leave = (participant: Participant): void => {
      participant.off('stateChanged', redraw).off('streamAdded', redraw).off('muteChanged', redraw);
    };
    const joined = (participant: Participant): void => {
      follow(participant);
      redraw();
    };
    const left = (participant: Participant): void => {
      leave(participant);
      redraw();
    };
    for (const participant of call.participants) follow(participant);
    call.on('participantJoined', joined).on('participantLeft', left);
    redraw(); // somebody may have come since the drawing
    return () => {
      call.off('participantJoined', joined).off('participantLeft', left);
      for (const participant of call.participants) leave(participant);
    };
  }, [call]);
  return call.participants.filter(({ type }) => type !== 'bridge');
}
