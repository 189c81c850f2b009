import { operations } from '../core/operations';
import { DATA_EXPORT } from '../foundation/contentTypes';
import { isPgpEncryptedBody } from '../foundation/messageBody';
import type { Message } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { buildAnnouncement, isFresh, parseAnnouncement } from './exportAnnouncement';
import { logExport } from './exportRouter';

/** The user's devices tell each other of an export, so that nobody has to type an address or a key. */
export const exportAnnouncements = operations({
  async announceDataExport(server: string, key: string, enc: string): Promise<void> {
    const { account, keys } = this.state;
    if (!account || !keys?.public) return logExport('announce skipped — no account/keys');
    try {
      const sealed = await phone.pgp.encrypt(buildAnnouncement({ server, key, enc }), keys.public);
      account.sendMessage(account.id, sealed, DATA_EXPORT);
      logExport('announced export server to own devices:', server);
    } catch (error) {
      logExport('announce failed:', (error as Error).message);
    }
  },

  async handleDataExportAnnouncement({ content }: Pick<Message, 'content'>): Promise<void> {
    const session = this._session;
    const { accountId, keys } = this.state;
    if (!keys?.private) return;
    try {
      const text = isPgpEncryptedBody(content) ? await this._openText(content, accountId, keys.private) : content;
      const announced = parseAnnouncement(text);
      if (!announced || !session.lasts) return;
      const { server, key, enc, timestamp } = announced;
      if (!isFresh(timestamp)) return logExport('ignoring stale data-export announcement');
      logExport('fresh data-export announcement from own device:', server);
      this.setState({ importDataExport: { server, key, enc } });
    } catch (error) {
      logExport('announcement handling failed:', (error as Error).message);
    }
  },

  closeImport(): void {
    this.setState({ importDataExport: null });
  },
});
