import jsQR from 'jsqr';
import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { QrCode } from './QrCode';

let screen: Drawn;
afterEach(() => screen.leave());

test('a scanner reads what the code says', async () => {
  const value = 'https://192.168.1.20:8443/?token=0f3a-ü';
  screen = await drawOnPhone(<QrCode value={value} size={120} />);
  const [ground, dots] = [...document.querySelectorAll('path')].map((path) => path.getAttribute('d')!);
  const modules = Number(/h(\d+)/.exec(ground!)![1]);

  const [scale, margin] = [4, 16];
  const side = modules * scale + 2 * margin;
  const picture = new Uint8ClampedArray(side * side * 4).fill(255);
  for (const [, x, y] of dots!.matchAll(/M(\d+) (\d+)/g))
    for (let dy = 0; dy < scale; dy++)
      for (let dx = 0; dx < scale; dx++) {
        const pixel = (Number(y) * scale + margin + dy) * side + Number(x) * scale + margin + dx;
        picture.fill(0, pixel * 4, pixel * 4 + 3);
      }
  expect(jsQR(picture, side, side)?.data).toBe(value);
});
