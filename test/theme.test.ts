import { expect, test } from 'vitest';
import { memoryPhone } from './memoryPhone';
import { openApp } from './openApp';

const cardColour = (words: string): string | undefined => {
  const text = [...document.querySelectorAll('*')].findLast((element) => element.textContent === words);
  for (let element = text?.parentElement; element; element = element.parentElement) {
    const { backgroundColor } = getComputedStyle(element);
    if (backgroundColor && backgroundColor !== 'rgba(0, 0, 0, 0)') return backgroundColor;
  }
  return undefined;
};

test('at night every dialog that is opened is dark', async () => {
  const alice = memoryPhone('alice');
  const { close, nuvra } = await openApp(alice);
  const { showThemedAlert } = await import('../src/core/ui/themedAlert');
  alice.controls.setAppearance('dark');
  await expect.poll(() => nuvra.state.dark).toBe(true);
  nuvra._showInfo('Good evening', 'It is late.');
  showThemedAlert('Still there?', 'Answer me.');
  nuvra.setState({ showSetCallerIdModal: true });
  for (const words of ['It is late.', 'Answer me.', 'Set your mobile number'])
    await expect.poll(() => cardColour(words), { message: words }).toBe('rgb(42, 42, 42)');
  close();
});
