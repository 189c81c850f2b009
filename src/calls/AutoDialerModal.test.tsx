import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import type { Contact } from '../contacts/contact';
import { AutoDialerModal, type LastPlan } from './AutoDialerModal';

const bob = { uri: 'bob@alpha.test' } as Contact;
const close = vi.fn();
const startAutoDialer = vi.fn();
let screen: Drawn;
afterEach(async () => {
  await screen.leave();
  vi.clearAllMocks();
});

const open = async (last: LastPlan = {}): Promise<void> => {
  screen = await drawOnPhone(
    <AutoDialerModal show contact={bob} last={last} close={close} startAutoDialer={startAutoDialer} />,
  );
};
const START = 'Start auto-dialer';

test('it starts as it was set last, and says what it will do', async () => {
  await open({ redialSeconds: 30, hangupSeconds: 20, video: false });
  expect(document.body.textContent).toContain('Places audio calls, hangs up 20s after each connects');
  await screen.press('5s');
  await screen.press('Never');
  expect(document.body.textContent).toContain(
    'Places audio calls that stay connected until the other side hangs up, then redials after 5s.',
  );
  await screen.press(START);
  const plan = { redialSeconds: 5, hangupSeconds: 0, audio: true, video: false };
  expect(startAutoDialer).toHaveBeenCalledExactlyOnceWith(bob, plan);
  expect(close).toHaveBeenCalledOnce();
});

test('without a medium there is nothing to start', async () => {
  await open();
  await screen.press('Audio');
  await screen.press('Video');
  expect(document.body.textContent).toContain('Select at least one of Audio or Video.');
  await screen.press(START);
  expect(startAutoDialer).not.toHaveBeenCalled();
});
