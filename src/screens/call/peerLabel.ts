import { userPart } from '../../foundation/addressParts';
import type { CallScreenProps } from './CallScreenProps';

export type Peer = Pick<CallScreenProps, 'callContact' | 'remoteDisplayName' | 'remoteUri'>;

/** How questions to and about the other side name them. */
export const peerLabel = ({ callContact, remoteDisplayName, remoteUri }: Peer): string =>
  callContact?.name || remoteDisplayName || userPart(remoteUri) || 'Your contact';
