import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import type { BackupPreview } from './backups';
import { RestoreMessagesModal } from './RestoreMessagesModal';

let screen: Drawn;
afterEach(() => screen.leave());

test('after a restore, a backup offers nothing that is here by now', async () => {
  let missing = 8;
  const look = async (): Promise<BackupPreview> => ({
    ok: true,
    total: 9,
    newCount: missing,
    timestamp: '',
    account: 'alice@alpha.test',
    contacts: [{ uri: 'bob@alpha.test', total: 9, newCount: missing }],
  });
  screen = await drawOnPhone(
    <RestoreMessagesModal
      show
      close={() => undefined}
      backups={[{ path: 'a.json', name: 'a.json', timestamp: '' }]}
      onLoad={look}
      onRestore={async () => {
        missing = 0;
        return { ok: true, added: 8, missing: 0 };
      }}
    />,
  );
  await screen.press('Load');
  expect(screen.text().match(/8 new/g)).toHaveLength(2);
  await screen.press('Restore 8');
  expect(screen.text()).toContain('Restored 8 messages');
  expect(screen.text()).not.toContain('8 new');
});
