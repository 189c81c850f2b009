import { isPhoneNumber } from '../../../foundation/addresses';
import { userPart } from '../../../foundation/addressParts';
import { titleCase } from '../../../foundation/texts';

/** How the other side is called on its screen: a name, and the address under it. */
export function peerTexts(address: string, displayName: string | null): { name: string; address: string } {
  const user = userPart(address);
  return {
    name: displayName && displayName !== address ? displayName : titleCase(user),
    address: user && isPhoneNumber(address) ? user : address,
  };
}
