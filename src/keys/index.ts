import { accountKeys } from './accountKeys';
import { keyEscrow } from './escrow';
import { formerKeys } from './formerKeys';
import { keyDialogs } from './keyDialogs';
import { keyTransfer } from './keyTransfer';
import { publicKeys } from './publicKeys';
import { sendingPublicKey } from './sendingPublicKey';
import { storedKeys } from './storedKeys';

export const keyOperations = [
  accountKeys,
  formerKeys,
  keyDialogs,
  keyEscrow,
  keyTransfer,
  publicKeys,
  sendingPublicKey,
  storedKeys,
] as const;
