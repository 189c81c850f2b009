import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { Picture } from './Picture';

let screen: Drawn;
afterEach(() => screen.leave());

test('the address of a picture names one picture, whatever stands in it', async () => {
  const address = 'data:image/png;base64,iVBORw0KGgo="),url("https://spy.test/\\\n';
  screen = await drawOnPhone(<Picture address={address} />);
  expect(document.querySelector('img')?.getAttribute('src')).toBe(
    'data:image/png;base64,iVBORw0KGgo=%22),url(%22https://spy.test/%5C%0A',
  );
});
