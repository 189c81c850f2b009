import { beforeEach, expect, test, vi } from 'vitest';
import type { PhoneBody } from '../../../phone/PhoneBody';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { usePhone } from '../../platform/phone';
import { DarkModeManager, darkMode } from './darkMode';
import { getAppPaperTheme } from './paperTheme';

let phone: PhoneBody;
let manager: DarkModeManager;
const heard = vi.fn();

beforeEach(() => {
  phone = memoryPhone('alice');
  usePhone(startRun(phone).phone);
  heard.mockClear();
  manager = new DarkModeManager();
  manager.addListener(heard);
});

test('the phone decides in the mode "system", and nobody else does', () => {
  phone.controls.setAppearance('dark');
  expect(heard.mock.calls).toEqual([[true]]);

  manager.setMode('day');
  phone.controls.setAppearance('light');
  phone.controls.setAppearance('dark');
  expect(heard.mock.calls).toEqual([[true], [false]]);

  manager.setMode('system');
  expect(manager.isDark()).toBe(true);
});

test('only a change of the mode is told, even when it leaves the colours alone', () => {
  phone.controls.setAppearance('dark');
  manager.setMode('night');
  manager.setMode('night');
  manager.setMode('dusk');
  expect(manager.getMode()).toBe('night');
  expect(heard).toHaveBeenCalledTimes(2);
});

test('the night bubbles take the chosen colour, by day already', () => {
  const palettes = vi.fn();
  manager.addThemeListener(palettes);
  manager.setNightBubbleColor('teal');
  expect(palettes.mock.calls[0]?.[0]).toMatchObject({ name: 'day', bubbleIncoming: '#FFFFFF' });
  manager.setDark(true);
  expect(manager.getTheme().bubbleIncoming).toBe('#00796B');
  manager.setNightBubbleColor('no such colour');
  expect(manager.getNightBubbleColor()).toBe('blue');
});

test('a listener that fails keeps nobody in the old colours', () => {
  const failing = new DarkModeManager();
  failing.addListener(() => {
    throw new Error('not my day');
  });
  failing.addListener(heard);
  failing.setDark(true);
  expect(heard).toHaveBeenCalledWith(true);
});

test('the toolkit gets the same theme until the palette changes', () => {
  const day = getAppPaperTheme();
  darkMode.setNightBubbleColor('plum');
  expect(getAppPaperTheme()).toBe(day);
  darkMode.setMode('night');
  const night = getAppPaperTheme();
  expect(night).not.toBe(day);
  darkMode.setNightBubbleColor('slate');
  expect(getAppPaperTheme()).not.toBe(night);
});
