import type { ReactElement } from 'react';
import { Text } from 'react-native-paper';
import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { phone } from '../../platform/phone';
import { useFileUrl } from './fileUrl';

let screen: Drawn;
afterEach(() => screen.leave());

const Picture = ({ source }: { source: string }): ReactElement => <Text>{useFileUrl(source).url ?? 'none'}</Text>;
const pictures = (from: number, to: number): ReactElement[] =>
  Array.from({ length: to - from }, (_, place) => <Picture key={from + place} source={`/p/${from + place}.jpg`} />);

test('pictures that somebody has scrolled past keep none in sight waiting', async () => {
  screen = await drawOnPhone(null);
  const answers: (() => void)[] = [];
  const ask = vi
    .spyOn(phone.files, 'viewUrl')
    .mockImplementation((path) => new Promise((given) => answers.push(() => given(`seen ${path}`))));
  await screen.draw(<>{pictures(0, 200)}</>);
  await screen.draw(<>{pictures(200, 202)}</>);
  const passed = ask.mock.calls.length;
  expect(passed).toBeLessThan(20);
  await screen.settle(() => answers.forEach((answer) => answer()));
  await screen.settle(() => answers.forEach((answer) => answer()));
  expect(screen.text()).toBe('seen /p/200.jpgseen /p/201.jpg');
  expect(ask).toHaveBeenCalledTimes(passed + 2);
});
