import { darkMode } from '../../../core/ui/darkMode';

const day = { bar: '#F0F2F5', field: '#FFFFFF', quote: '#F3F5F6', text: '#000000', hint: '#6B7780', icon: '#54656F' };
const night = { bar: '#1F1F1F', field: '#2E2E2E', quote: '#3A3A3A', text: '#FFFFFF', hint: '#A0A0A0', icon: '#B8B8B8' };

export const composerColors = (): typeof day => (darkMode.isDark() ? night : day);
