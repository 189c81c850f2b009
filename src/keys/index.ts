import { accountKeys } from './accountKeys';
import { keyEscrow } from './escrow';
import { keyDialogs } from './keyDialogs';
import { keyTransfer } from './keyTransfer';
import { publicKeys } from './publicKeys';
import { sendingPublicKey } from './sendingPublicKey';
import { storedKeys } from './storedKeys';

export const keyOperations = [
  accountKeys,
  keyDialogs,
  keyEscrow,
  keyTransfer,
  publicKeys,
  sendingPublicKey,
  storedKeys,
] as const;
