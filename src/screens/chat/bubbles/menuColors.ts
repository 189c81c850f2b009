const day = {
  scrim: 'rgba(0,0,0,0.5)',
  surface: '#FFFFFF',
  text: '#1b1b1b',
  subtle: '#667781',
  divider: 'rgba(0,0,0,0.1)',
  danger: '#E53935',
};
const night: MenuColors = {
  scrim: 'rgba(0,0,0,0.7)',
  surface: '#2A2F36',
  text: '#e8eaed',
  subtle: '#A8B0B8',
  divider: 'rgba(255,255,255,0.14)',
  danger: '#ff6b6b',
};

export type MenuColors = typeof day;

export const menuColors = (isDark: boolean): MenuColors => (isDark ? night : day);
