import type { KeyValue } from '../../src/platform/keyValue';
import type { SystemContact } from '../../src/platform/modules';
import type { PermissionAnswer, Permissions } from '../../src/platform/permissions';
import type { PhoneBook, PhoneBookCard } from '../../src/platform/phoneBook';
import type { Ground } from '../Ground';
import type { PhoneOptions } from '../PhoneOptions';
import { type CardsPage, type OwnCard, showsCards } from '../PhoneView';
import type { GivenFile } from '../questions';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import type { PhoneFiles } from '../storage/PhoneFiles';
import type { AppPlace } from './AppPlace';

const KEY = 'phoneBook';
/** Outside the app's own folders: it may read them, and its owner keeps them when it goes. */
const PHOTOS = '/phone-book';
const PHOTO_PIXELS = 256;

const asBookAnswer = (answer: PermissionAnswer): 'authorized' | 'denied' | 'undefined' =>
  answer === 'granted' || answer === 'limited' ? 'authorized' : answer === 'denied' ? 'undefined' : 'denied';

/** A card as it is filled in. */
export interface CardForm extends Partial<Omit<OwnCard, 'hasThumbnail' | 'thumbnailPath'>> {
  /** Null takes it away; without it the photo stays as it is. */
  photo?: GivenFile | null;
}

interface Parts {
  screen: Screen;
  place: AppPlace;
  memory: KeyValue;
  files: PhoneFiles;
  fitMedia: Ground['fitMedia'];
  drawPhotos: PhoneOptions['drawPhotos'];
}

/** The phone's own people, whoever the app knows, and the pages on which its owner sees and changes them. */
export class PhoneBookCards {
  private readonly screen: Screen;
  private readonly ready: Promise<void>;
  /** Whoever waits for the pages to be closed. */
  private closed: (() => void) | null = null;

  constructor(private readonly parts: Parts) {
    this.screen = parts.screen;
    this.ready = this.restore();
  }

  /** Cards that list the address as an e-mail, or the number. */
  find(address: string): OwnCard[] {
    const searched = plain(address);
    return this.screen.view.phoneBook.filter(({ emailAddresses, phoneNumbers }) =>
      [...emailAddresses.map(({ email }) => email), ...phoneNumbers.map(({ number }) => number)]
        .map(plain)
        .includes(searched),
    );
  }

  findNamed(name: string): OwnCard[] {
    const searched = name.trim().toLowerCase();
    return this.screen.view.phoneBook.filter((card) => nameOnCard(card).toLowerCase() === searched);
  }

  star(recordID: string, isStarred: boolean): void {
    this.keep(this.screen.view.phoneBook.map((card) => (card.recordID === recordID ? { ...card, isStarred } : card)));
  }

  /** A page opened from another one belongs to the same visit. */
  open(page: CardsPage): void {
    const { cards } = this.screen.view;
    const goesOn = cards && showsCards(this.screen.view);
    this.screen.change({
      cards: goesOn ? { ...cards, page } : { page, first: page, isForApp: false, isOverApp: false },
    });
    if (!goesOn) this.parts.place.moveTo('cards');
  }

  /** Android: the cards are another app, and this one goes to the background. */
  openForApp(page: CardsPage): void {
    this.screen.change({ cards: { page, first: page, isForApp: true, isOverApp: false } });
    this.parts.place.moveTo('cards');
  }

  /** iOS: they lie over the app, which waits until they are closed. */
  openOverApp(run: Pick<Run, 'over'>, page: CardsPage): Promise<void> {
    this.leave();
    return new Promise((closed) => {
      this.closed = closed;
      run.over.addEventListener('abort', () => this.closed === closed && this.leave());
      this.screen.change({ cards: { page, first: page, isForApp: true, isOverApp: true } });
    });
  }

  leave(): void {
    const { cards, place } = this.screen.view;
    this.screen.change({ cards: null });
    if (place === 'cards') {
      if (cards?.isForApp) this.parts.place.bringToFront();
      else this.parts.place.moveTo('background');
    }
    this.closed?.();
    this.closed = null;
  }

  /** One page back, and from the first one out. */
  back(): void {
    const { cards } = this.screen.view;
    if (!cards || cards.page === cards.first) return this.leave();
    const { page } = cards;
    const recordID = page.kind === 'form' ? page.card.recordID : undefined;
    this.open(recordID ? { kind: 'card', recordID } : cards.first);
  }

  /** A form that the app has opened is all that its user came for. */
  async save({ photo, ...form }: CardForm): Promise<void> {
    const { cards, phoneBook } = this.screen.view;
    const known = phoneBook.find(({ recordID }) => recordID === form.recordID);
    const thumbnailPath = photo === undefined ? (known?.thumbnailPath ?? '') : photo ? await this.store(photo) : '';
    const card: OwnCard = {
      ...emptyCard,
      ...known,
      ...form,
      recordID: known?.recordID ?? crypto.randomUUID(),
      hasThumbnail: thumbnailPath !== '',
      thumbnailPath,
    };
    const others = this.screen.view.phoneBook;
    this.keep(known ? others.map((other) => (other.recordID === card.recordID ? card : other)) : [...others, card]);
    if (known?.thumbnailPath && known.thumbnailPath !== thumbnailPath)
      await this.parts.files.remove(known.thumbnailPath).catch(() => undefined);
    if (!cards || cards.page.kind !== 'form') return;
    if (cards.isForApp && cards.page === cards.first) this.leave();
    else this.open({ kind: 'card', recordID: card.recordID });
  }

  async photoOf({ thumbnailPath }: OwnCard): Promise<Blob | null> {
    if (!thumbnailPath) return null;
    const { content } = await this.parts.files.read(thumbnailPath);
    return content instanceof Blob ? content : new Blob([content as Uint8Array<ArrayBuffer>]);
  }

  facility(run: Run, permissions: Permissions): PhoneBook {
    return {
      permission: async () => asBookAnswer(await permissions.check('contacts')),
      requestPermission: async () => asBookAnswer(await permissions.request('contacts')),
      all: async () => {
        if (asBookAnswer(await permissions.check('contacts')) !== 'authorized') throw new Error('Permission denied');
        await this.ready;
        return [...this.screen.view.phoneBook];
      },
      newContact: (card) => this.openOverApp(run, { kind: 'form', card }),
      openContact: ({ recordID }) => this.openOverApp(run, { kind: 'card', recordID }),
    };
  }

  private async restore(): Promise<void> {
    const text = await this.parts.memory.get(KEY);
    if (text) return this.screen.change({ phoneBook: JSON.parse(text) as OwnCard[] });
    const paths = new Map<string, string>();
    for (const [recordID, content] of (await this.parts.drawPhotos?.()) ?? [])
      paths.set(recordID, await this.store({ name: 'photo.jpg', type: 'image/jpeg', content }));
    if (paths.size === 0) return;
    this.keep(
      this.screen.view.phoneBook.map((card) => {
        const thumbnailPath = paths.get(card.recordID);
        return thumbnailPath ? { ...card, hasThumbnail: true, thumbnailPath } : card;
      }),
    );
  }

  /** Another photo has another path: who has seen the old one sees that it is new. */
  private async store(photo: GivenFile): Promise<string> {
    const measures = { maxWidth: PHOTO_PIXELS, maxHeight: PHOTO_PIXELS, quality: 0.9 };
    const { content, type } = await this.parts.fitMedia(photo, {
      mediaType: 'photo',
      includeBase64: true,
      ...measures,
    });
    const path = `${PHOTOS}/${crypto.randomUUID()}.${type === 'image/png' ? 'png' : 'jpg'}`;
    await this.parts.files.makeFolder(PHOTOS);
    await this.parts.files.write(path, content);
    return path;
  }

  private keep(phoneBook: readonly OwnCard[]): void {
    this.screen.change({ phoneBook });
    void this.parts.memory.set(KEY, JSON.stringify(phoneBook));
  }
}

const emptyCard: OwnCard = {
  recordID: '',
  givenName: '',
  familyName: '',
  company: '',
  hasThumbnail: false,
  thumbnailPath: '',
  phoneNumbers: [],
  emailAddresses: [],
  isStarred: false,
};

export const nameOnCard = ({
  company = '',
  familyName,
  givenName,
}: Partial<Pick<PhoneBookCard, 'company' | 'familyName' | 'givenName'>>): string =>
  [givenName, familyName].filter(Boolean).join(' ') || company;

/** However a number is written. */
const plain = (address: string): string =>
  /^[+0][\d\s()-]+$/.test(address.trim())
    ? address.replace(/[\s()-]/g, '').replace(/^00/, '+')
    : address.trim().toLowerCase();

/** As apps are told of it. */
export const asSystemContact = (card: OwnCard): SystemContact => ({
  id: card.recordID,
  lookupUri: `contacts/${card.recordID}`,
  name: nameOnCard(card),
  starred: card.isStarred,
});
