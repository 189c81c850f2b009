import { expect, vi } from 'vitest';
import type { PhoneOptions } from '../phone/PhoneOptions';
import { Message } from '../src/nuvrartc/Message';
import { Identity } from '../src/nuvrartc/Identity';
import type { Account, Done, MessageState } from '../src/nuvrartc/types';
import { changeState } from './changeState';
import { idleConnection } from './idleConnection';
import { OWN, type OfflineAccount, offlineAccount } from './offlineAccount';

export interface Given {
  id?: string;
  contentType?: string;
  sender?: string;
  name?: string;
  /** Milliseconds since 1970. */
  at?: number;
  /** Which receipts the sender wants. */
  asked?: string[];
  metadata?: string;
  receiver?: string;
  state?: MessageState;
}

export interface Receiver extends OfflineAccount {
  /** As the signalling library hands it on; done when everything that follows from it is. */
  hear(content: string, given?: Given): Promise<void>;
  /** What another device of the user has sent. */
  hearOwn(content: string, given?: Given): Promise<void>;
  /** What the account tells senders: "delivered m1 to bob@alpha.test". */
  receipts: string[];
}

const BOTH = ['positive-delivery', 'display'];
let count = 0;

export function libraryMessage(content: string, given: Given = {}): Message {
  count += 1;
  const { id = `m${count}`, contentType = 'text/plain', sender = 'bob@alpha.test', name, at = Date.now() } = given;
  return new Message(
    {
      message_id: id,
      content_type: contentType,
      content,
      account: given.receiver ?? OWN,
      timestamp: at,
      disposition_notification: given.asked ?? BOTH,
      metadata: given.metadata,
    },
    new Identity(sender, name),
    given.state ?? null,
  );
}

/** An account whose server only listens. */
export async function openReceiver(options: Partial<PhoneOptions> = {}): Promise<Receiver> {
  const offline = await offlineAccount(options);
  const { nuvra } = offline;
  const receipts: string[] = [];
  const account = {
    id: OWN,
    sendDispositionNotification(address: string, id: string, _time: unknown, state: string, done?: Done) {
      receipts.push(`${state} ${id} to ${address}`);
      done?.(null);
    },
    markConversationRead: (_address: string, done?: Done) => done?.(null),
  } as unknown as Account;
  await nuvra.loadNuvraContacts('test');
  await expect.poll(() => nuvra.state.contactsLoaded).toBe(true);
  const connection = idleConnection({ lookupPublicKey: vi.fn() });
  await changeState(nuvra, { account, connection, keys: { public: '', private: 'own key' }, appState: 'active' });
  return {
    ...offline,
    receipts,
    hear: (content, given) => nuvra.incomingMessageFromWebSocket(libraryMessage(content, given)),
    hearOwn: (content, given) =>
      nuvra.outgoingMessage(
        libraryMessage(content, { sender: OWN, receiver: 'bob@alpha.test', state: 'accepted', ...given }),
      ),
  };
}
