import type { KeyValue } from '../../src/platform/keyValue';
import type { AndroidSettings, DndBypassStatus } from '../../src/platform/modules';
import type { Permissions } from '../../src/platform/permissions';
import type { Conversation, DoNotDisturbSettings, OwnCard } from '../PhoneView';
import type { Screen } from '../Screen';
import type { AppPlace } from './AppPlace';
import { asSystemContact, type PhoneBookCards } from './PhoneBookCards';

const KEY = 'doNotDisturb';
/** Android 11: from there on, conversations have settings of their own. */
const FIRST_WITH_CONVERSATIONS = 30;

interface Parts {
  screen: Screen;
  place: AppPlace;
  cards: PhoneBookCards;
  memory: KeyValue;
  apiLevel: number | undefined;
}

/** The phone's own do-not-disturb: whom it lets through follows from its settings, its phone book and its conversations. */
export class DoNotDisturb {
  private readonly screen: Screen;

  constructor(private readonly parts: Parts) {
    this.screen = parts.screen;
    void parts.memory.get(KEY).then((text) => {
      if (text) this.screen.change(JSON.parse(text) as Kept);
    });
  }

  get isOn(): boolean {
    return this.screen.view.doNotDisturb.isOn;
  }

  change(change: Partial<DoNotDisturbSettings>): void {
    this.screen.change({ doNotDisturb: { ...this.screen.view.doNotDisturb, ...change } });
    this.keep();
  }

  /** Always true while it is off. */
  letsCall(address: string): boolean {
    const { calls, isOn } = this.screen.view.doNotDisturb;
    if (!isOn || calls === 'anyone') return true;
    const cards = this.parts.cards.find(address);
    return (calls === 'contacts' && cards.length > 0) || (calls === 'starred' && cards.some(isStarred));
  }

  letsWrite(address: string): boolean {
    const { isOn, messages } = this.screen.view.doNotDisturb;
    if (!isOn || messages === 'anyone') return true;
    return messages === 'priority' && Boolean(this.find(address)?.isPriority);
  }

  /** Their messages show on this phone, and have settings from now on. */
  met(address: string, name: string): void {
    if (!this.find(address)) this.put({ address, name, isPriority: false });
  }

  prefer(address: string, isPriority: boolean, name = address): void {
    this.put({ name, ...this.find(address), address, isPriority });
  }

  module(permissions: Permissions): AndroidSettings {
    const mayRead = async (): Promise<boolean> => (await permissions.check('contacts')) === 'granted';
    const { cards, place } = this.parts;
    const isTrusted = (): boolean => this.screen.view.doNotDisturb.isAppTrusted;
    return {
      isOsDndOn: async () => this.isOn,
      hasDndAccess: async () => isTrusted(),
      isIgnoringBatteryOptimizations: async () => true,
      getDndBypassStatus: async (address) => this.statusOf(address, await mayRead()),
      applyContactDndBypass: async (address, name, bypass) => {
        if (!isTrusted()) return { starred: false, priority: false };
        const found = (await mayRead()) ? cards.find(address) : [];
        for (const { recordID } of found) cards.star(recordID, bypass);
        this.prefer(address, bypass, name);
        return { starred: bypass && found.length > 0, priority: bypass };
      },
      openDndAccessSettings: async () => place.showSettings('do-not-disturb'),
      openDndPeopleSettings: async () => place.showSettings('do-not-disturb'),
      openConversationSettings: async () => place.showSettings('do-not-disturb'),
      openContactCard: async (address) => {
        const [card] = cards.find(address);
        cards.openForApp(card ? { kind: 'card', recordID: card.recordID } : { kind: 'list' });
      },
      openContacts: async () => cards.openForApp({ kind: 'list' }),

      getSystemContacts: async (address) => ((await mayRead()) ? cards.find(address).map(asSystemContact) : []),
      getSystemContactsByName: async (name) => ((await mayRead()) ? cards.findNamed(name).map(asSystemContact) : []),
      openContactCardByUri: async (lookupUri) =>
        cards.openForApp({ kind: 'card', recordID: lookupUri.replace('contacts/', '') }),
      addEmailToContactCard: async (lookupUri, address, name) => {
        const card = this.screen.view.phoneBook.find((one) => asSystemContact(one).lookupUri === lookupUri);
        const [givenName = '', ...rest] = name.trim().split(/\s+/);
        const added = { label: 'other', email: address };
        const filledIn = card
          ? { ...card, emailAddresses: [...card.emailAddresses, added] }
          : { givenName, familyName: rest.join(' '), emailAddresses: [added] };
        cards.openForApp({ kind: 'form', card: filledIn });
      },
    };
  }

  private statusOf(address: string, contactsPermission: boolean): DndBypassStatus {
    const { calls, isAppTrusted, messages } = this.screen.view.doNotDisturb;
    const cards = contactsPermission ? this.parts.cards.find(address) : [];
    const conversation = this.find(address);
    return {
      supported: (this.parts.apiLevel ?? 34) >= FIRST_WITH_CONVERSATIONS,
      channelBypassDnd: false, // here it goes by people alone
      conversationSenders: messages,
      conversationChannelExists: conversation !== undefined,
      priorityConversation: conversation?.isPriority ?? false,
      callSenders: calls,
      contactsPermission,
      contactFound: cards.length > 0,
      contactStarred: cards.some(isStarred),
      policyAccess: isAppTrusted,
    };
  }

  private find(address: string): Conversation | undefined {
    return this.screen.view.conversations.find((known) => known.address === address.toLowerCase());
  }

  private put(conversation: Conversation): void {
    const address = conversation.address.toLowerCase();
    const others = this.screen.view.conversations.filter((known) => known.address !== address);
    this.screen.change({ conversations: [...others, { ...conversation, address }] });
    this.keep();
  }

  private keep(): void {
    const { conversations, doNotDisturb } = this.screen.view;
    void this.parts.memory.set(KEY, JSON.stringify({ conversations, doNotDisturb } satisfies Kept));
  }
}

interface Kept {
  conversations: readonly Conversation[];
  doNotDisturb: DoNotDisturbSettings;
}

const isStarred = (card: OwnCard): boolean => card.isStarred;
