import type { Contact } from '../contacts/contact';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { PushPayload } from '../platform/push';
import { isMeantFor, readPush } from '../push/pushPayload';
import { tellNative } from './nativeModules';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';
import type { AppState } from './state';

const ACCOUNT_WITHIN_MS = 30_000;

/** The last segment of a tapped notification's address: its sender. */
export const senderOf = (launchMessage: string | null): string | null => launchMessage?.split('/').at(-1) || null;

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

  /** A notice for somebody else may have stayed in the tray. Only its push tells for whom it was. */
  async _closeChatOfOthers(launchedBy: PushPayload): Promise<void> {
    const pushed = readPush(launchedBy);
    if (pushed?.event !== 'message') return;
    await this._waitUntil(() => this.state.accountId !== '', ACCOUNT_WITHIN_MS);
    if (isMeantFor(this.state.accountId, pushed) || !this._isOpenChat(pushed.from)) return;
    this.selectContact(null);
    this.setState({ chatOpenLoading: false, chatOpenUri: null });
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
