import type { IncomingShare, SharedItem, Sharing } from '../../src/platform/pickers';
import type { Person } from '../Person';
import type { GivenFile } from '../questions';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import type { PhoneFiles } from '../storage/PhoneFiles';
import { nameOf } from '../storage/paths';
import { viewableType, viewUrl } from '../storage/viewUrls';
import type { AppPlace } from './AppPlace';
import { keepCopy } from './pickers';

/** What another app shares into this one. */
export interface GivenShare {
  text?: string;
  subject?: string;
  files?: GivenFile[];
}

/** Texts and files on their way between the app and the others on the phone. */
export class SharingDesk {
  private launchShare: IncomingShare | null = null;
  constructor(
    private readonly screen: Screen,
    private readonly person: Person,
    private readonly files: PhoneFiles,
    private readonly place: AppPlace,
  ) {}

  facility(run: Run): Sharing {
    return {
      share: async (options) => {
        if (!(await this.person.ask(run, 'share', options))) throw new Error('User did not share');
      },
      view: async (path, { showOpenWithDialog = false } = {}) => {
        const type = viewableType(path);
        const file = await this.files.read(path);
        if (type === 'application/octet-stream') throw new Error('No app associated with this file type');
        const url = await viewUrl(file, path, run);
        void this.person.ask(run, 'viewer', { url, name: nameOf(path), type, withChooser: showOpenWithDialog });
      },
      launchShare: async () => this.launchShare,
      forgetShare: () => void (this.launchShare = null),
      copyText: (clipboard) => this.screen.change({ clipboard }),
    };
  }

  async shareIntoApp({ text, subject, files = [] }: GivenShare): Promise<void> {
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
    this.place.bringToFront();
  }
}
