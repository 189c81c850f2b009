import { Turns } from '../foundation/turns';
import type { IncomingShare } from '../platform/pickers';
import type { AudioPeaks } from './audioPeaks';

export const transferFields = () => ({
  /** What the user took back must not leave any more, nor come back, after another sign-in either. By transfer id. */
  cancelledUploads: new Set<string>(),
  /** Copies of what other apps have shared, as paths. */
  sharedAndroidFiles: [] as string[],
  /** Came before there was anybody to share it with. */
  _shareToOpen: null as IncomingShare | null,
  _consumedSharedFileNames: new Set<string>(),
});

/** Keyed by transfer id. */
export const transferOfAccount = () => ({
  /** Sent from here since the sign-in: they need not be fetched. */
  uploadedFiles: new Set<string>(),
  downloadRequests: new Map<string, AbortController>(),
  uploadRequests: new Map<string, AbortController>(),
  /** By receiver, in the order in which they were picked. */
  _pictureTurns: new Turns(),
  decryptRequests: new Map<string, Promise<void>>(),
  /** Their messages were deleted meanwhile. */
  cancelDecryptRequests: new Set<string>(),
  /** Peaks that came before their file, and who sent them. */
  _waitingPeaks: new Map<string, { peaks: AudioPeaks; sender: string }>(),
  _cancelStorageRecompute: null as (() => void) | null,
  _isSharing: false,
  /** What everybody has got already, should a share need a second try. */
  _sharedWith: new Map<string, Set<object>>(),
  _purgeTurns: new Turns(),
});
