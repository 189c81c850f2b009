import type { ReactElement } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { person } from '../../test/chatOnPhone';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { darkMode } from '../core/ui/darkMode';
import { ShowLogsModal } from './ShowLogsModal';

let screen: Drawn;
afterEach(() => screen.leave());

const logs = (changes: Partial<Parameters<typeof ShowLogsModal>[0]> = {}): ReactElement => (
  <ShowLogsModal
    show
    logs="10:00 [call] dialled Carol Jansen <carol@alpha.test>"
    attachedLogContent={null}
    subtitle={null}
    orientation="portrait"
    account="alice@alpha.test"
    contacts={[person('carol', { name: 'Carol Jansen', organization: '' })]}
    devMode={false}
    close={() => undefined}
    refresh={async () => undefined}
    purgeLogs={async () => undefined}
    requestSupportFromLogs={async () => true}
    {...changes}
  />
);

test('the viewer closes after a request to support, also after one that has failed', async () => {
  const close = vi.fn();
  const requestSupportFromLogs = vi.fn().mockRejectedValue(new Error('The database is locked'));
  screen = await drawOnPhone(logs({ close, requestSupportFromLogs }));
  await screen.press('Request support');
  expect(requestSupportFromLogs).toHaveBeenCalledWith(expect.not.stringMatching(/carol/i), 'alice@alpha.test');
  expect(close).toHaveBeenCalledTimes(1);
  expect(screen.text()).toContain('Send to support');
});

test('a log that is open when night falls can still be read', async () => {
  const ink = (): string => {
    const lines = [...document.querySelectorAll('div')].findLast(({ textContent }) =>
      /^ *1 .*dialled/.test(textContent),
    );
    return getComputedStyle(lines!).color;
  };
  screen = await drawOnPhone(logs());
  const byDay = ink();
  darkMode.setMode('night');
  await screen.draw(logs());
  expect(ink()).not.toBe(byDay);
  darkMode.setMode('system');
});
