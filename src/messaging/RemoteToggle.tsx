import type { ReactElement } from 'react';
import { Text } from 'react-native-paper';
import type { Contact } from '../contacts/contact';
import { PlatformToggle } from '../core/ui/PlatformToggle';
import { isAnonymous, isConferenceUri } from '../foundation/addresses';

export interface RemoteToggleProps {
  address: string;
  contact: Contact | null;
  value: boolean;
  onValueChange(value: boolean): void;
  /** What "remotely" means for what is chosen. */
  hint?: string | null;
}

/** Rooms and anonymous callers have nothing on the server that could be deleted. */
export function RemoteToggle({ address, contact, hint, ...toggle }: RemoteToggleProps): ReactElement | null {
  if (!address || contact?.conference || isConferenceUri(address) || isAnonymous(address)) return null;
  return (
    <>
      <PlatformToggle {...toggle} label="Also delete remotely" />
      {toggle.value && hint ? <Text variant="bodySmall">{hint}</Text> : null}
    </>
  );
}
