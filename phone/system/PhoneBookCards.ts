import type { KeyValue } from '../../src/platform/keyValue';
import type { PermissionAnswer, Permissions } from '../../src/platform/permissions';
import type { PhoneBook, PhoneBookCard } from '../../src/platform/phoneBook';
import type { Person } from '../Person';
import type { OwnCard } from '../PhoneView';
import type { NewCard } from '../questions';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

const KEY = 'phoneBook';

const asBookAnswer = (answer: PermissionAnswer): 'authorized' | 'denied' | 'undefined' =>
  answer === 'granted' || answer === 'limited' ? 'authorized' : answer === 'denied' ? 'undefined' : 'denied';

/** The phone's own people, whoever the app knows. What changes here stays on the phone. */
export class PhoneBookCards {
  constructor(
    private readonly screen: Screen,
    private readonly person: Person,
    private readonly memory: KeyValue,
  ) {
    void memory.get(KEY).then((text) => {
      if (text) screen.change({ phoneBook: JSON.parse(text) as OwnCard[] });
    });
  }

  /** Cards that list the address as an e-mail. */
  find(address: string): OwnCard[] {
    const searched = address.trim().toLowerCase();
    return this.screen.view.phoneBook.filter(({ emailAddresses }) =>
      emailAddresses.some(({ email }) => email.trim().toLowerCase() === searched),
    );
  }

  change(recordID: string, change: Partial<OwnCard>): void {
    this.keep(this.screen.view.phoneBook.map((card) => (card.recordID === recordID ? { ...card, ...change } : card)));
  }

  /** The phone's own form. Nothing is kept when the person closes it. */
  async add(run: Pick<Run, 'over'>, filledIn: NewCard): Promise<void> {
    const card = await this.person.ask(run, 'card', filledIn);
    if (!card) return;
    const { email, familyName, givenName } = card;
    const added = {
      recordID: crypto.randomUUID(),
      givenName,
      familyName,
      company: '',
      hasThumbnail: false,
      thumbnailPath: '',
      phoneNumbers: [],
      emailAddresses: email ? [{ label: 'other', email }] : [],
      isStarred: false,
    };
    this.keep([...this.screen.view.phoneBook, added]);
  }

  facility(run: Run, permissions: Permissions): PhoneBook {
    return {
      permission: async () => asBookAnswer(await permissions.check('contacts')),
      requestPermission: async () => asBookAnswer(await permissions.request('contacts')),
      all: async () => {
        if (asBookAnswer(await permissions.check('contacts')) !== 'authorized') throw new Error('Permission denied');
        return [...this.screen.view.phoneBook];
      },
      newContact: ({ emailAddresses = [], familyName = '', givenName = '' }) =>
        this.add(run, { givenName, familyName, email: emailAddresses[0]?.email ?? '' }),
    };
  }

  private keep(phoneBook: readonly OwnCard[]): void {
    this.screen.change({ phoneBook });
    void this.memory.set(KEY, JSON.stringify(phoneBook));
  }
}

export const nameOnCard = ({ company, familyName, givenName }: PhoneBookCard): string =>
  [givenName, familyName].filter(Boolean).join(' ') || company;
