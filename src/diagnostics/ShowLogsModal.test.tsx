import { afterEach, expect, test, vi } from 'vitest';
import { person } from '../../test/chatOnPhone';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { ShowLogsModal } from './ShowLogsModal';

let screen: Drawn;
afterEach(() => screen.leave());

test('the viewer closes after a request to support, also after one that has failed', async () => {
  const close = vi.fn();
  const requestSupportFromLogs = vi.fn().mockRejectedValue(new Error('The database is locked'));
  screen = await drawOnPhone(
    <ShowLogsModal
      show
      logs="10:00 [call] dialled Carol Jansen <carol@alpha.test>"
      attachedLogContent={null}
      subtitle={null}
      orientation="portrait"
      account="alice@alpha.test"
      contacts={[person('carol', { name: 'Carol Jansen', organization: '' })]}
      devMode={false}
      close={close}
      refresh={async () => undefined}
      purgeLogs={async () => undefined}
      requestSupportFromLogs={requestSupportFromLogs}
    />,
  );
  await screen.press('Request support');
  expect(requestSupportFromLogs).toHaveBeenCalledWith(expect.not.stringMatching(/carol/i), 'alice@alpha.test');
  expect(close).toHaveBeenCalledTimes(1);
  expect(screen.text()).toContain('Send to support');
});
