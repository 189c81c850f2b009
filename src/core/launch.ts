import type { Contact } from '../contacts/contact';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { tellNative } from './nativeModules';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';
import type { AppState } from './state';

/** A headset's button starts the app; the redial must still be what the user is waiting for. */
const REDIAL_IS_FRESH_MS = 120_000;

/** The last segment of a tapped notification's address: its sender. */
export const senderOf = (launchMessage: string | null): string | null => launchMessage?.split('/').at(-1) || null;

export const isFreshVoiceCommand = (at: number, now: number): boolean => at !== 0 && now - at < REDIAL_IS_FRESH_MS;

/** What the app was opened for, as far as the first drawing must know it. */
export const launch = operations({
  /** The chat that a tapped notification has opened, with a contact to show until the real one is loaded. */
  _launchedChat(): Pick<AppState, 'chatOpenUri' | 'selectedContact'> {
    let sender: string | null = null;
    tellNative('consumeLaunchMessageUri', () => {
      sender = senderOf(phone.modules.NuvraBridge?.consumeLaunchMessageUri() ?? null);
    });
    if (!sender) return { chatOpenUri: null, selectedContact: null };
    const stub = stubOf(this, sender);
    const { id, name, uri } = stub ?? {};
    timestampedLog('[chat-overlay] launchMessageUri (ctor) from=', sender, 'stub=', stub && { id, uri, name });
    return { chatOpenUri: sender, selectedContact: stub };
  },

  /** The redial itself waits for the registration, but not for hours. */
  _armHeadsetRedial(): void {
    tellNative('consumeVoiceCommandTs', () => {
      const at = phone.modules.NuvraBridge?.consumeVoiceCommandTs() ?? 0;
      this._pendingHeadsetRedial = isFreshVoiceCommand(at, Date.now());
    });
    if (!this._pendingHeadsetRedial) return;
    timestampedLog('[headset-redial] cold-start voice command consumed — redial armed for registration');
    this.owned.after(REDIAL_IS_FRESH_MS, () => {
      this._pendingHeadsetRedial = false;
    });
  },
});

function stubOf(root: Nuvra, sender: string): Contact | null {
  try {
    return root.newContact(sender, null, { src: 'launch' });
  } catch (error) {
    console.warn('[chat-overlay] newContact stub failed', error);
    return null;
  }
}
