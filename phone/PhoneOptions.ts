import type { Deployment } from '../src/platform/deployment';
import type { Os } from '../src/platform/device';
import type { PermissionAnswer } from '../src/platform/permissions';
import type { PhoneBookCard } from '../src/platform/phoneBook';

export interface PhoneOptions {
  /** Each name is a phone of its own, with its own storage. */
  name: string;
  os?: Os;
  /** Android's. */
  apiLevel?: number;
  deployment: Deployment;
  /** What a new phone answers when an app asks; "denied" makes it ask the person. */
  permissions?: PermissionAnswer;
  phoneBook?: PhoneBookCard[];
  /** Of its people, by card: asked for once, when the phone is new. */
  drawPhotos?: () => Promise<ReadonlyMap<string, Uint8Array>>;
  /** Starts the app when something on the phone wants it while it is closed. */
  launch?: () => void;
}
