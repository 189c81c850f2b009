import { isConferenceUri } from '../../../foundation/addresses';
import { userPart } from '../../../foundation/addressParts';

/** A room is called by its name, not by its address. */
export function previewTitle(address: string, displayName: string | null): string | null {
  if (!isConferenceUri(address)) return displayName;
  const room = userPart(address);
  const name = displayName && displayName !== address ? userPart(displayName) : room;
  return name === room ? `Room ${room}` : name;
}
