import type { ConferenceCall, ConferenceNotes } from '../nuvrartc/types';

/** All but the conference's age, which the server tells anew. */
const lasting = [
  '_lastViewState',
  '_invitedParticipants',
  '_autoEscalatedToVideo',
  '_cameraStartPromptShown',
  '_userExplicitlyStoppedVideo',
] as const satisfies (keyof ConferenceNotes)[];

/** A room that was lost and entered again looks as it did. */
export function takeNotesAlong(from: ConferenceCall, to: ConferenceCall): void {
  const notes = lasting.filter((name) => from[name] !== undefined).map((name) => [name, from[name]]);
  Object.assign(to, Object.fromEntries(notes));
}
