import { darkMode } from '../../../core/ui/darkMode';

const day = { ground: '#F0F2F5', text: '#111B21', icon: '#000000', hint: '#667781', line: 'rgba(0,0,0,0.06)' };
const night = { ground: '#1F1F1F', text: '#ffffff', icon: '#ffffff', hint: '#aaaaaa', line: 'rgba(255,255,255,0.08)' };

/** Of the search field, and of the keypad and the buttons that go with it. */
export const fieldColors = (): typeof day => (darkMode.isDark() ? night : day);
