import type { IncomingShare, SharedItem, Sharing } from '../../src/platform/pickers';
import type { Person } from '../Person';
import type { GivenFile } from '../questions';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import { Line } from '../storage/Line';
import type { PhoneFiles } from '../storage/PhoneFiles';
import { toUtf8 } from '../storage/encoding';
import { cleanPath, nameOf } from '../storage/paths';
import { viewableType, viewUrl } from '../storage/viewUrls';
import type { AppPlace } from './AppPlace';
import { keepCopy } from './pickers';

/** Where iOS keeps what other apps share, until this one comes and looks. */
const GROUP_FOLDER = '/app-group';

/** What another app shares into this one. */
export interface GivenShare {
  text?: string;
  subject?: string;
  files?: GivenFile[];
}

/** Texts and files on their way between the app and the others on the phone. */
export class SharingDesk {
  private launchShare: IncomingShare | null = null;
  /** Who leaves something must not meet who tidies up. */
  private readonly groupLine = new Line();
  constructor(
    private readonly screen: Screen,
    private readonly person: Person,
    private readonly files: PhoneFiles,
    private readonly place: AppPlace,
  ) {}

  facility(run: Run): Sharing {
    run.over.addEventListener('abort', () => void (this.launchShare = null));
    return {
      share: async (options) => {
        if (!(await this.person.ask(run, 'share', options))) throw new Error('User did not share');
      },
      view: async (path, { showOpenWithDialog = false } = {}) => {
        const type = viewableType(path);
        const file = await this.files.read(path);
        if (!type) throw new Error('No app associated with this file type');
        const url = await viewUrl(file, path, run);
        void this.person.ask(run, 'viewer', { url, name: nameOf(path), type, withChooser: showOpenWithDialog });
      },
      launchShare: async () => this.launchShare,
      forgetShare: () => void (this.launchShare = null),
      copyText: (clipboard) => this.screen.change({ clipboard }),
    };
  }

  async groupFolder(): Promise<string> {
    await this.files.makeFolder(GROUP_FOLDER);
    return GROUP_FOLDER;
  }

  emptyGroupFolder(): Promise<void> {
    return this.groupLine.next(async () => this.files.remove(await this.groupFolder()));
  }

  async shareIntoApp(share: GivenShare): Promise<void> {
    if (this.screen.view.os === 'ios') {
      this.place.moveTo('background'); // the other app is in front: this one looks into the folder when it comes back
      await this.groupLine.next(() => this.leaveInGroupFolder(share));
    } else {
      await this.handOver(share);
    }
    this.place.bringToFront();
  }

  private async leaveInGroupFolder({ text, files = [] }: GivenShare): Promise<void> {
    const folder = await this.groupFolder();
    const texts = text === undefined ? [] : [{ name: 'text.txt', content: toUtf8(text) }];
    for (const { name, content } of [...files, ...texts])
      await this.files.write(`${folder}/share-${crypto.randomUUID()}-${nameOf(cleanPath(name))}`, content);
  }

  private async handOver({ text, subject, files = [] }: GivenShare): Promise<void> {
    const items: SharedItem[] = await Promise.all(
      files.map(async (file) => ({
        uri: `file://${await keepCopy(this.files, '/caches/shared', file)}`,
        type: file.type,
        fileName: file.name,
      })),
    );
    if (text !== undefined) items.push({ text, type: 'text/plain' });
    const share: IncomingShare = {
      items,
      type: items[0]?.type ?? null,
      text: text ?? null,
      subject: subject ?? null,
      uri: items[0]?.uri ?? null,
    };
    const { running } = this.place;
    if (running) running.emit('ShareIntentReceived', share);
    else this.launchShare = share;
  }
}
